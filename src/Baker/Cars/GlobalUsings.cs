global using Kestrava.Game.CarLooks;
