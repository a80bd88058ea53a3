namespace Kestrun;

/// <summary>Marks the sections of code that a profiler measures. It costs nothing while it is disabled.</summary>
public static class ProfileHelper
{
    public static bool enabled;
    public static bool profileLuaManager = true;
    public static bool profileSceneManager = true;
    public static bool profileLua = true;
    public static bool profileLoad = true;

    /// <summary>The open sections, and whether the profiler measures each of them.</summary>
    private static readonly Stack<bool> mSampleStack = new();

    public static void BeginSample(string name, bool enabledSelf)
    {
        if (enabled)
            mSampleStack.Push(enabledSelf);
    }

    public static void EndSample()
    {
        if (enabled)
            mSampleStack.TryPop(out _);
    }

    [Given]
    public static void EndAllSample()
    {
        if (enabled)
            mSampleStack.Clear();
    }
}
