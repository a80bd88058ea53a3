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

    private static readonly Lazy<string> mDeviceId = new(CreateDeviceId);

    public static AppPlatform Platform { get; } = GetPlatform();

    /// <summary>
    /// The game's name, from "Directory.Build.props". Games with different names have separate data folders.
    /// </summary>
    public static string Name { get; } =
        Assembly.GetEntryAssembly()?.GetCustomAttribute<AssemblyProductAttribute>()?.Product ?? "engine";

    public static string Version { get; set; } = FIRST_VERSION;

    /// <summary>The folder with the game's own files. The game only reads them.</summary>
    public static string PackagePath => Options.PackagePath ?? Path.Combine(AppContext.BaseDirectory, "package");

    /// <summary>The folder to which relative paths of the game's files refer.</summary>
    public static string DataPath => Path.Combine(RootPath, "data");

    /// <summary>
    /// The folder for files that the game writes, such as the player's preferences. It is next to
    /// <see cref="DataPath"/>, not inside it.
    /// </summary>
    public static string PersistentPath => Path.Combine(RootPath, "persistent");

    /// <summary>The folder for the data of the local servers, and for the keys with which updates are signed.</summary>
    public static string ServerPath => Path.Combine(UserDataPath, $"{Name.ToLowerInvariant()}-server");

    public static bool IsQuitting { get; private set; }

    /// <summary>
    /// True if the game continues to run frames while its window is minimised. With either value, behaviours are
    /// notified when the window is minimised, but not when it only loses the focus.
    /// </summary>
    public static bool RunInBackground { get; set; } = true;

    /// <summary>The kind of network connection. Loopback counts as a local network.</summary>
    public static Reachability Reachability =>
        NetworkInterface.GetAllNetworkInterfaces().Any(connection => connection.OperationalStatus != OperationalStatus.Down)
            ? Reachability.Local
            : Reachability.None;

    /// <summary>
    /// An ID that stays the same on this machine for this user. It is a hash, so it reveals nothing about them.
    /// </summary>
    public static string DeviceId => mDeviceId.Value;

    private static HostOptions Options => Host.Current?.Options ?? mDefaultOptions;
    private static readonly HostOptions mDefaultOptions = new();

    private static string RootPath => Options.DataPath ?? Path.Combine(UserDataPath, Name);

    /// <summary>
    /// The parent folder of all data folders. It may not exist yet; code that writes there creates it.
    /// </summary>
    private static string UserDataPath =>
        Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.DoNotVerify);

    /// <summary>Ends the program after the current frame. Behaviours are notified first.</summary>
    public static void Quit() => IsQuitting = true;

    /// <summary>
    /// Opens a web page in the player's browser. Returns false if the address isn't http or https, or no browser can be
    /// started.
    /// </summary>
    public static bool OpenUrl(string url)
    {
        if (!IsWebAddress(url))
            return false;

        string address = new Uri(url).AbsoluteUri;
        try
        {
            using Process? browser = Process.Start(GetBrowserCommand(address));
            return true;
        }
        catch (Exception e) when (e is System.ComponentModel.Win32Exception or FileNotFoundException)
        {
            Log.Warning($"No browser could open {address}: {e.Message}");
            return false;
        }
    }

    /// <summary>
    /// True if an address begins with http or https. Check this before opening an address that comes from outside the
    /// game. Another kind of address could open a local file, or a folder on another machine, to which Windows would
    /// send a hash of the player's password.
    /// </summary>
    public static bool IsWebAddress(string? url)
    {
        if (!Uri.TryCreate(url, UriKind.Absolute, out Uri? uri))
            return false;
        return uri.Scheme == Uri.UriSchemeHttp || uri.Scheme == Uri.UriSchemeHttps;
    }

    internal static void Reset()
    {
        IsQuitting = false;
        RunInBackground = true;
        Version = FIRST_VERSION;
    }

    private static AppPlatform GetPlatform()
    {
        if (OperatingSystem.IsAndroid())
            return AppPlatform.Android;
        if (OperatingSystem.IsIOS())
            return AppPlatform.IOS;
        if (OperatingSystem.IsWindows())
            return AppPlatform.Windows;
        return OperatingSystem.IsMacOS() ? AppPlatform.MacOS : AppPlatform.Linux;
    }

    private static ProcessStartInfo GetBrowserCommand(string address)
    {
        if (OperatingSystem.IsWindows())
            return new ProcessStartInfo(address) { UseShellExecute = true };
        return new ProcessStartInfo(OperatingSystem.IsMacOS() ? "open" : "xdg-open", [address]);
    }

    private static string CreateDeviceId()
    {
        const string MACHINE_ID = "/etc/machine-id";
        string machine = File.Exists(MACHINE_ID) ? File.ReadAllText(MACHINE_ID).Trim() : Environment.MachineName;
        byte[] hash = SHA256.HashData(Encoding.UTF8.GetBytes($"{machine}/{Environment.UserName}"));
        return Convert.ToHexStringLower(hash.AsSpan(0, 16));
    }
}
