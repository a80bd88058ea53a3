/*
 * Looks up embedded resources by manifest name: Open gives null for an unknown one, TryRead passes
 * that on, and Read throws.
 */
using System.Text;

namespace Kestrun.Server;

/// <summary>Files of the sample game that were built into the server.</summary>
internal static class Resources
{
    public static string Read(string name) => TryRead(name) ?? throw new FileNotFoundException("The server lacks a file.", name);

    public static string? TryRead(string name)
    {
        if (Open(name) is not { } file)
            return null;
        // Disposing the reader also closes the resource stream.
        using var reader = new StreamReader(file, Encoding.UTF8);
        return reader.ReadToEnd();
    }

    /// <summary>
    /// The caller has to dispose the stream.
    /// </summary>
    public static System.IO.Stream? Open(string name) => typeof(Resources).Assembly.GetManifestResourceStream(name);
}
