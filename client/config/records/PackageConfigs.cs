namespace Kestrun.Config;

/// <summary>
/// Says how early the game needs a bundle of assets. The key of the record is the name of the bundle. The packer uses
/// this table when it builds the game's package.
/// </summary>
public sealed class ResourceConfig : KxConfig
{
    public int grade;
    public bool scene;
    public bool essential;
    public bool core;

    public ResourceConfig()
    {
    }

    public ResourceConfig(ResourceConfig config)
    {
        grade = config.grade;
        scene = config.scene;
        essential = config.essential;
        core = config.core;
    }
}

/// <summary>A named list of assets that are downloaded together.</summary>
public sealed class CustomAbListConfig : KxConfig
{
    public string[]? assets;
}

public sealed class PackInitConfig : KxConfig
{
    public string[]? needList;
    public string[]? beleftList;
}

/// <summary>
/// The assets that a function of the game needs. They are listed by the windows and widgets of the function.
/// </summary>
public sealed class FuncAssetsConfig : KxConfig
{
    public string[]? vcList;
    public string[]? widgetList;
    public bool inpack;
    public bool loginpack;
}
