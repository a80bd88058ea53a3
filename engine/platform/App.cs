namespace Engine;

public enum AppPlatform { Linux, Windows, MacOS, Android, IOS }
public enum Reachability { None, Mobile, Local }

public static class App
{
    public static AppPlatform Platform => throw new NotImplementedException();
    public static string Version { get; set; } = "1.0";
    /// <summary>The package's own files, read only.</summary>
    public static string PackagePath => throw new NotImplementedException();
    /// <summary>The game's data folder.</summary>
    public static string DataPath => throw new NotImplementedException();
    /// <summary>Where the game may write.</summary>
    public static string PersistentPath => throw new NotImplementedException();
    public static bool IsQuitting => throw new NotImplementedException();
    /// <summary>Ends the run after this frame, quit hooks first.</summary>
    public static void Quit() => throw new NotImplementedException();
    /// <summary>http and https only; false for anything else.</summary>
    public static bool OpenUrl(string url) => throw new NotImplementedException();
    /// <summary>Loopback counts as a local network.</summary>
    public static Reachability Reachability => throw new NotImplementedException();
    public static bool RunInBackground { get; set; } = true;
    public static string DeviceModel => throw new NotImplementedException();
    public static string DeviceId => throw new NotImplementedException();
    public static string SystemName => throw new NotImplementedException();
    public static int SystemMemoryMegabytes => throw new NotImplementedException();
    public static float BatteryLevel => throw new NotImplementedException();
}

/// <summary>The window's inside, in pixels; fixed from the start on.</summary>
public static class Screen
{
    public static int Width => throw new NotImplementedException();
    public static int Height => throw new NotImplementedException();
    public static bool KeepAwake { get; set; }
    /// <summary>Writes the finished frame as a .png; false without a window.</summary>
    public static bool Capture(string file) => throw new NotImplementedException();
    /// <summary>The finished frame's pixels, row 0 the lowest.</summary>
    public static Color32[] ReadPixels() => throw new NotImplementedException();
}
