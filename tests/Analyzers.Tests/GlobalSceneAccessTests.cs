/*
 * Checks that the analyzer GlobalSceneAccess reports code that gets the scene manager from a
 * static member, but not code that gets it from an object it was given.
 */
namespace Analyzers.Tests;

public sealed class GlobalSceneAccessTests
{
    [Theory]
    [InlineData("GlobalContext.sceneManager", true)]
    [InlineData("SceneManager.Instance", true)]
    [InlineData("GlobalContext.resMgr", false)]
    [InlineData("owner.sceneManager", false)]
    public async Task Access_to_the_global_scene_is_reported(string expression, bool isReported)
    {
        string code = $$"""
            static class GlobalContext { public static SceneManager? sceneManager; public static object? resMgr; }
            class SceneManager { public static SceneManager? Instance; }
            class Owner { public SceneManager? sceneManager; }
            class Example { object? GetScene(Owner owner) => {{expression}}; }
            """;

        string[] warnings = await Compiler.GetWarnings(new GlobalSceneAccess(), [], ("Example.cs", code));

        if (isReported)
            Assert.StartsWith("Example.cs:4 ", Assert.Single(warnings));
        else
            Assert.Empty(warnings);
    }
}
