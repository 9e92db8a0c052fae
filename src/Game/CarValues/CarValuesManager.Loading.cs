namespace Kestrava.Game.CarValues;

public sealed partial class CarValuesManager
{
    PaintDataJson?[] StockPaints() => [];
}
