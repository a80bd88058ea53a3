namespace Kestrun;

/// <summary>A tween that calls a function once, as soon as the tween starts.</summary>
public sealed class CallbackTween() : BaseTween(TweenType.Callback)
{
    private EmptyDelegate? mCallback;

    [Given] public void SetParam(EmptyDelegate? callback) => mCallback = callback;

    protected override void OnStep()
    {
        finished = true;
        mCallback?.Invoke();
    }

    public override void Clear()
    {
        base.Clear();
        mCallback = null;
    }
}

/// <summary>A tween that calls a function with arguments once, as soon as the tween starts.</summary>
public sealed class ParamsCallbackTween() : BaseTween(TweenType.ParamsCallback)
{
    private readonly List<object?> mArgs = [];
    private ParamsDelegate? mCallback;

    /// <summary>
    /// Sets the function and its arguments. If <paramref name="args"/> is null or empty, the arguments from an earlier
    /// call stay.
    /// </summary>
    public void SetParam(ParamsDelegate? func, object?[]? args)
    {
        mCallback = func;
        if (args == null || args.Length == 0)
            return;
        mArgs.Clear();
        mArgs.AddRange(args);
    }

    public void AddCallbackArg(object? arg) => mArgs.Add(arg);

    protected override void OnStep()
    {
        finished = true;
        mCallback?.Invoke([.. mArgs]);
    }

    public override void Clear()
    {
        base.Clear();
        mCallback = null;
        mArgs.Clear();
    }
}
