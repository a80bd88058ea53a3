using System.Diagnostics;
using System.Net.NetworkInformation;
using System.Reflection;
using System.Security.Cryptography;
using System.Text;

namespace Engine;

/// <summary>The running application and the machine that it runs on.</summary>
public static class App
{
    private const string FIRST_VERSION = "1.0";

    private static readonly Lazy<string> mDeviceId = new(MakeDeviceId);

    public static AppPlatform Platform { get; } =
        OperatingSystem.IsAndroid() ? AppPlatform.Android
        : OperatingSystem.IsIOS() ? AppPlatform.IOS
        : OperatingSystem.IsWindows() ? AppPlatform.Windows
        : OperatingSystem.IsMacOS() ? AppPlatform.MacOS
        : AppPlatform.Linux;

    /// <summary>The game's, which stands in "Directory.Build.props". Each name has data of its own.</summary>
    public static string Name { get; } =
        Assembly.GetEntryAssembly()?.GetCustomAttribute<AssemblyProductAttribute>()?.Product ?? "engine";

    public static string Version { get; set; } = FIRST_VERSION;

    /// <summary>The package's own files, read only.</summary>
    public static string PackagePath => Options.PackagePath ?? Path.Combine(AppContext.BaseDirectory, "package");

    /// <summary>The game's data folder.</summary>
    public static string DataPath => Path.Combine(Root, "data");

    /// <summary>Where the game may write. Not below <see cref="DataPath"/>, but next to it.</summary>
    public static string PersistentPath => Path.Combine(Root, "persistent");

    /// <summary>What this machine's servers keep, and the keys of whoever publishes the game.</summary>
    public static string ServerPath => Path.Combine(UserData, $"{Name.ToLowerInvariant()}-server");

    public static bool IsQuitting { get; private set; }

    /// <summary>
    /// Whether frames go on while the window lies in the task bar. Behaviours hear of the pause either way; losing the
    /// focus is none.
    /// </summary>
    public static bool RunInBackground { get; set; } = true;

    /// <summary>Loopback counts as a local network.</summary>
    public static Reachability Reachability =>
        NetworkInterface.GetAllNetworkInterfaces().Any(n => n.OperationalStatus != OperationalStatus.Down)
            ? Reachability.Local
            : Reachability.None;

    /// <summary>Stays the same on this machine, and tells nothing about it.</summary>
    public static string DeviceId => mDeviceId.Value;

    private static HostOptions Options => Host.Current?.Options ?? mNoHost;
    private static readonly HostOptions mNoHost = new();

    private static string Root => Options.DataPath ?? Path.Combine(UserData, Name);

    /// <summary>Whoever writes there makes it.</summary>
    private static string UserData =>
        Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.DoNotVerify);

    /// <summary>Ends the run after this frame, quit hooks first.</summary>
    public static void Quit() => IsQuitting = true;

    /// <summary>Shows a page in the player's browser: http and https only; false for anything else.</summary>
    public static bool OpenUrl(string url)
    {
        if (!IsWebAddress(url))
            return false;

        string address = new Uri(url).AbsoluteUri;
        try
        {
            using Process? browser = Process.Start(Browser(address));
            return true;
        }
        catch (Exception e) when (e is System.ComponentModel.Win32Exception or FileNotFoundException)
        {
            Log.Warning($"No browser shows {address}: {e.Message}");
            return false;
        }
    }

    /// <summary>
    /// Whether an address leads to a web server. One that comes from outside could also name a file, or another machine's
    /// folder, to which Windows would send proof of the player's password.
    /// </summary>
    public static bool IsWebAddress(string? url) =>
        Uri.TryCreate(url, UriKind.Absolute, out Uri? uri) && (uri.Scheme == Uri.UriSchemeHttp || uri.Scheme == Uri.UriSchemeHttps);

    internal static void Reset()
    {
        IsQuitting = false;
        RunInBackground = true;
        Version = FIRST_VERSION;
    }

    private static ProcessStartInfo Browser(string address)
    {
        if (OperatingSystem.IsWindows())
            return new ProcessStartInfo(address) { UseShellExecute = true };
        return new ProcessStartInfo(OperatingSystem.IsMacOS() ? "open" : "xdg-open", [address]);
    }

    private static string MakeDeviceId()
    {
        const string MACHINE_ID = "/etc/machine-id";
        string machine = File.Exists(MACHINE_ID) ? File.ReadAllText(MACHINE_ID).Trim() : Environment.MachineName;
        byte[] hash = SHA256.HashData(Encoding.UTF8.GetBytes($"{machine}/{Environment.UserName}"));
        return Convert.ToHexStringLower(hash.AsSpan(0, 16));
    }
}
