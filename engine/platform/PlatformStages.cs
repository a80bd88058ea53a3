using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>Where the platform takes part in the frame.</summary>
internal static class PlatformStages
{
    [ModuleInitializer]
    internal static void Register()
    {
        Stages.Add(FrameStage.Input, Window.Poll);
        Stages.Add(FrameStage.Input, Input.Advance);
        Stages.Add(FrameStage.Requests, Log.Advance);
        Stages.AddReset(Input.Reset);
        Stages.AddReset(() => Screen.VerticalSync = false);
        Stages.AddReset(Prefs.Reset);
        Stages.AddReset(App.Reset);
        Stages.AddReset(Log.Reset);
    }
}
