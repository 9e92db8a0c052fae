using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Content;

public enum AssetStatus { Loading, Succeeded, Failed }

/// <summary>One load of one address. Completion is reported in a later frame, never inside the call that starts the load or attaches the handler.</summary>
public abstract class AssetHandle
{
    internal AssetHandle(string address) => Address = address;

    public string Address { get; }
    public AssetStatus Status { get; internal set; }
    public bool IsDone => Status != AssetStatus.Loading;
    /// <summary>False once the handle was released.</summary>
    public bool IsValid { get; internal set; } = true;

    internal abstract void Finish(object? result);
    internal abstract void Tell();
}

public sealed class AssetHandle<T>(string address) : AssetHandle(address) where T : class
{
    Action<AssetHandle<T>>? completed;

    public T? Result { get; private set; }

    public event Action<AssetHandle<T>> Completed
    {
        add
        {
            completed += value;
            if (IsDone) Assets.TellLater(this);
        }
        remove => completed -= value;
    }

    internal override void Finish(object? result)
    {
        Result = result as T;
        if (result is not null and not T) Log.Error($"\"{Address}\" is a {result.GetType().Name}, not a {typeof(T).Name}");
        Status = Alive.IsAlive(Result) ? AssetStatus.Succeeded : AssetStatus.Failed;
    }

    internal override void Tell()
    {
        var listeners = completed;
        completed = null;
        if (IsValid) listeners?.Invoke(this);
    }
}
