using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// Calls code that may throw an exception. The exception is logged with its stack trace, and the caller continues.
/// </summary>
internal static class Guard
{
    /// <summary>The number of consecutive frames with an exception after which a component is disabled.</summary>
    private const int MAX_FAILURES = 30;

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

    /// <summary>Calls all listeners of an event, even if some of them throw exceptions.</summary>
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

    /// <summary>
    /// Calls a method for each component of a list. If one of them throws an exception, the others are still called.
    /// </summary>
    public static void RunEach<T>(List<T> all, Action<T> step) where T : Component
    {
        for (int i = 0; i < all.Count; i++)
            Run(all[i], step);
    }

    /// <summary>Calls a method for a component. Exceptions are handled by <see cref="HandleFailure"/>.</summary>
    public static void Run<T>(T component, Action<T> step) where T : Component
    {
        try
        {
            step(component);
        }
        catch (Exception e)
        {
            HandleFailure(component, e);
        }
    }

    /// <summary>
    /// Must be called when a component throws an exception in a loop that runs in every frame. Logs the first exception
    /// with its stack trace. If the component fails in frame after frame, disables it and logs that.
    /// </summary>
    /// <returns>True if the component was disabled.</returns>
    public static bool HandleFailure(Component component, Exception e)
    {
        Record record = mRecords.GetOrCreateValue(component);
        // If a component is drawn by several cameras, it can fail more than once in a frame. That counts as one
        // failure.
        if (record.LastFrame == Time.Frame)
            return false;
        bool hasFailedInPreviousFrame = record.LastFrame == Time.Frame - 1;
        record.Failures = hasFailedInPreviousFrame ? record.Failures + 1 : 1;
        record.LastFrame = Time.Frame;
        if (record.Failures == 1)
            Log.Exception(e);
        if (record.Failures < MAX_FAILURES)
            return false;

        record.Failures = 0;
        if (component is Behaviour behaviour)
            behaviour.Enabled = false;
        if (component is Renderer renderer)
            renderer.Enabled = false;
        Log.Error($"The {component.GetType().Name} of \"{component.Name}\" fails in every frame. It is switched off now.");
        return true;
    }

    /// <summary>The last frame in which a component failed, and the number of consecutive frames with a failure.</summary>
    private sealed class Record
    {
        public int LastFrame, Failures;
    }
}
