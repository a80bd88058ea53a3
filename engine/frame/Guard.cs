using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>Calls code that may throw: a failure is logged with its stack, and everything else goes on.</summary>
internal static class Guard
{
    /// <summary>What fails in so many frames, one after another, won't get well by itself.</summary>
    private const int MOST_FAILURES = 30;

    private static readonly ConditionalWeakTable<Component, Record> mRecords = [];

    public static void Run(Action? call)
    {
        if (call is null)
            return;
        try
        {
            call();
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }
    }

    /// <summary>Each listener of an event for itself.</summary>
    public static void Run<T>(Action<T>? listeners, T value)
    {
        foreach (Action<T> listener in Delegate.EnumerateInvocationList(listeners))
        {
            try
            {
                listener(value);
            }
            catch (Exception e)
            {
                Log.Exception(e);
            }
        }
    }

    /// <summary>Lets each component of a list take its step in a frame, of which none can spoil the others'.</summary>
    public static void Each<T>(List<T> all, Action<T> step) where T : Component
    {
        for (int i = 0; i < all.Count; i++)
            Run(all[i], step);
    }

    public static void Run<T>(T one, Action<T> step) where T : Component
    {
        try
        {
            step(one);
        }
        catch (Exception e)
        {
            Blame(one, e);
        }
    }

    /// <summary>
    /// To be called by whoever walks through many components in each frame, when one of them throws. The first failure
    /// is logged with its stack; one that fails frame after frame is switched off, and a line says so.
    /// </summary>
    /// <returns>Whether it was switched off.</returns>
    public static bool Blame(Component culprit, Exception e)
    {
        Record record = mRecords.GetOrCreateValue(culprit);
        // Several cameras may have asked it.
        if (record.LastFrame == Time.Frame)
            return false;
        record.Failures = record.LastFrame == Time.Frame - 1 ? record.Failures + 1 : 1;
        record.LastFrame = Time.Frame;
        if (record.Failures == 1)
            Log.Exception(e);
        if (record.Failures < MOST_FAILURES)
            return false;
        record.Failures = 0;
        if (culprit is Behaviour behaviour)
            behaviour.Enabled = false;
        if (culprit is Renderer renderer)
            renderer.Enabled = false;
        Log.Error($"The {culprit.GetType().Name} of \"{culprit.Name}\" fails in every frame. It is switched off now.");
        return true;
    }

    private sealed class Record
    {
        public int LastFrame, Failures;
    }
}
