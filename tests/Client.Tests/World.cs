using Engine;

namespace Kestrun.Tests;

/// <summary>
/// The base of client tests that need the engine's world: the engine's own one, in which what the client keeps for the
/// whole process belongs put back too.
/// </summary>
public abstract class WorldTest : Engine.Tests.WorldTest
{
    protected WorldTest()
    {
        GlobalConstant.IS_SHOW_LOG = true;
        GlobalContext.isMobilePlatform = false;
    }

    /// <summary>How often an error was logged. A test that asks expects errors.</summary>
    protected int CountErrors(string text) => Errors.Count(error => error == text);

    public override void Dispose()
    {
        if (GlobalContext.currContextType != GlobalContext.ContextType.None)
            GlobalContext.Clean();
        base.Dispose();
    }
}

/// <summary>The base of tests that start the client itself, in a folder of their own.</summary>
public abstract class ClientTest : WorldTest
{
    private static readonly string mFolder = Directory.CreateTempSubdirectory("kestrun-client").FullName;

    protected static string DataFolder => Path.Combine(mFolder, "writable");
    protected static string PackageFolder => Path.Combine(mFolder, "package");

    protected override HostOptions Options
    {
        get
        {
            WritePackageFile("platform.txt", """{ "channelKey": "publish" }""");
            WriteScript("Main", "");
            return new HostOptions { DataPath = DataFolder, PackagePath = PackageFolder };
        }
    }

    protected static void WritePackageFile(string name, string text)
    {
        string file = Path.Combine(PackageFolder, name);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllText(file, text);
    }

    /// <summary>A module where the script host finds it as a plain file.</summary>
    protected static void WriteScript(string name, string code)
    {
        string file = Path.Combine(DataFolder, "data/Lua", name + ".lua");
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllText(file, code);
    }

    public override void Dispose()
    {
        base.Dispose();
        Directory.Delete(mFolder, recursive: true);
    }
}
