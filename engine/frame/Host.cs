namespace Engine;

public sealed record HostOptions
{
    public string Title { get; init; } = "";
    public int Width { get; init; } = 1136;
    public int Height { get; init; } = 640;
    /// <summary>Without a window drawing is skipped and everything else is the same.</summary>
    public bool Window { get; init; }
    /// <summary>Where <see cref="App.DataPath"/> and the like lie; null for the platform's own places.</summary>
    public string? PackagePath { get; init; }
    public string? DataPath { get; init; }
}

/// <summary>
/// Owns the frame loop and the world: one to a process at a time. Disposing it destroys every object and puts every
/// static of the engine back to its start, so that tests can begin anew.
/// </summary>
public sealed class Host : IDisposable
{
    public Host(HostOptions options) => throw new NotImplementedException();

    public static Host? Current { get; private set; }
    public HostOptions Options => throw new NotImplementedException();
    public bool HasWindow => throw new NotImplementedException();

    /// <summary>Runs frames until the application quits.</summary>
    public void Run() => throw new NotImplementedException();

    /// <summary>Runs one frame by hand, with the engine's clocks moved on by so many seconds.</summary>
    public void Step(float seconds = 1 / 30f) => throw new NotImplementedException();

    public void Dispose() => throw new NotImplementedException();
}
