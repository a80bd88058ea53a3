using System.Text;

namespace Engine.Tests;

/// <summary>
/// A temporary folder for one test, deleted with this object. It converts to its path, so it can be passed wherever a path is needed.
/// </summary>
public sealed class TestFolder : IDisposable
{
    private readonly string mPath = Directory.CreateTempSubdirectory("kestrun-test-").FullName;

    public static implicit operator string(TestFolder folder) => folder.mPath;

    public override string ToString() => mPath;
    public void Dispose() => Directory.Delete(mPath, recursive: true);

    /// <summary>Writes a file, and creates missing folders of its path.</summary>
    /// <param name="name">The file's path within this folder.</param>
    /// <returns>The full path.</returns>
    public string Write(string name, string text) => Write(name, (ReadOnlySpan<byte>)Encoding.UTF8.GetBytes(text));

    /// <inheritdoc cref="Write(string, string)"/>
    public string Write(string name, ReadOnlySpan<byte> content)
    {
        string file = Path.Combine(mPath, name);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllBytes(file, content);
        return file;
    }
}
