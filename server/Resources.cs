using System.Text;

namespace Kestrun.Server;

internal static class Resources
{
    /// <summary>A file of the sample game that was built into the server.</summary>
    public static string Read(string name)
    {
        using var reader = new StreamReader(typeof(Resources).Assembly.GetManifestResourceStream(name)!, Encoding.UTF8);
        return reader.ReadToEnd();
    }
}
