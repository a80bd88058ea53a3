using System.Text;

namespace Engine.Tests;

/// <summary>A folder of a test's own, which goes with it. Wherever a path is wanted it stands for its own.</summary>
public sealed class TestFolder : IDisposable
{
    private readonly string mPath = Directory.CreateTempSubdirectory("kestrun-test-").FullName;

    public static implicit operator string(TestFolder folder) => folder.mPath;

    public override string ToString() => mPath;
    public void Dispose() => Directory.Delete(mPath, recursive: true);

    /// <summary>Writes a file, and the folders on the way to it.</summary>
    /// <returns>Its full path.</returns>
    public string Write(string name, string text) => Write(name, (ReadOnlySpan<byte>)Encoding.UTF8.GetBytes(text));

    public string Write(string name, ReadOnlySpan<byte> content)
    {
        string file = Path.Combine(mPath, name);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllBytes(file, content);
        return file;
    }
}
