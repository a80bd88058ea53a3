using Engine;

namespace Kestrun.Tests;

/// <summary>Base class of tests that start the client. Each test has its own folders for the data and the package.</summary>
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

    /// <summary>Writes a Lua script to the folder in which the client looks for scripts during development.</summary>
    protected void WriteScript(string name, string code) => Folder.Write($"writable/data/Lua/{name}.lua", code);
}
