namespace Kestrun;

/// <summary>Calls back once, as soon as it starts.</summary>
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

/// <summary>Calls back once with arguments, as soon as it starts.</summary>
public sealed class ParamsCallbackTween() : BaseTween(TweenType.ParamsCallback)
{
    private readonly List<object?> mArgs = [];
    private ParamsDelegate? mCallback;

    /// <summary>Without arguments, those that are there stay.</summary>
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
