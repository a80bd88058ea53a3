using Xunit;

namespace Engine.Tests;

/// <summary>A test that opens a real window, and so needs a display; a virtual one will do.</summary>
public sealed class WindowFactAttribute : FactAttribute
{
    public WindowFactAttribute()
    {
        if (OperatingSystem.IsLinux() && string.IsNullOrEmpty(Environment.GetEnvironmentVariable("DISPLAY")))
            Skip = "there is no display";
    }
}
