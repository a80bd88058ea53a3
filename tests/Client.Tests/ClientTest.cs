using Engine;

namespace Kestrun.Tests;

/// <summary>The base of tests that start the client itself, in a folder of their own.</summary>
public abstract class ClientTest : WorldTest
{
    protected string DataFolder => Path.Combine(Folder, "writable");
    protected string PackageFolder => Path.Combine(Folder, "package");

    protected override HostOptions Options
    {
        get
        {
            WritePackageFile("platform.txt", """{ "channelKey": "publish" }""");
            WriteScript("Main", "");
            return new HostOptions { DataPath = DataFolder, PackagePath = PackageFolder };
        }
    }

    protected void WritePackageFile(string name, string text) => Folder.Write(Path.Combine("package", name), text);

    /// <summary>A module where the script host finds it as a plain file.</summary>
    protected void WriteScript(string name, string code) => Folder.Write($"writable/data/Lua/{name}.lua", code);
}
