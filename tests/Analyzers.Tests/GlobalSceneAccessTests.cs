namespace Analyzers.Tests;

public sealed class GlobalSceneAccessTests
{
    [Theory]
    [InlineData("GlobalContext.sceneManager", true)]
    [InlineData("SceneManager.Instance", true)]
    [InlineData("GlobalContext.resMgr", false)]
    [InlineData("mine.sceneManager", false)]
    public async Task Asking_for_the_clients_one_scene_is_found(string question, bool isFound)
    {
        string code = $$"""
            static class GlobalContext { public static SceneManager? sceneManager; public static object? resMgr; }
            class SceneManager { public static SceneManager? Instance; }
            class Owner { public SceneManager? sceneManager; }
            class Being { object? Ask(Owner mine) => {{question}}; }
            """;
        string[] all = await Compiler.Find(new GlobalSceneAccess(), [], ("Being.cs", code));
        Assert.Equal(isFound ? ["Being.cs:4"] : [], all.Select(line => line.Split(' ')[0]));
    }
}
