using Xunit;

namespace Engine.Tests;

/// <summary>Marks a test that opens a real window. It is skipped where there is no display; a virtual one is enough.</summary>
public sealed class WindowFactAttribute : FactAttribute
{
    public WindowFactAttribute()
    {
        if (OperatingSystem.IsLinux() && string.IsNullOrEmpty(Environment.GetEnvironmentVariable("DISPLAY")))
            Skip = "there is no display";
    }
}
