namespace Kestrun.Config;

/// <summary>How early a bundle is needed, by its name: the table from which the package is put together.</summary>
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

/// <summary>The assets of a function of the game, by its windows and widgets.</summary>
public sealed class FuncAssetsConfig : KxConfig
{
    public string[]? vcList;
    public string[]? widgetList;
    public bool inpack;
    public bool loginpack;
}
