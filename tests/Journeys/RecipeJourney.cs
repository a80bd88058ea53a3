using System.Diagnostics;
using System.Reflection;
using System.Xml.Linq;
using Kestrun.Packer;

namespace Kestrun.Journeys;

/// <summary>
/// Follows all recipes of "docs/steps.md" in a copy of the sample game, packs it, and plays it. So the page can't become wrong unnoticed.
/// </summary>
[Collection(WorldTest.NAME)]
public sealed class RecipeJourney : IDisposable
{
    private const string PROPERTIES_FILE = "Directory.Build.props";

    /// <summary>The copy of the game: "content", the changed code, and the packer's output in "game".</summary>
    private readonly TestFolder mFolder = new();

    private static string ProjectFolder => Path.GetDirectoryName(SampleContent.Folder)!;

    public void Dispose() => mFolder.Dispose();

    [WindowFact]
    public void Every_recipe_of_the_docs_has_the_result_that_it_promises()
    {
        Package.CopyGame(mFolder);
        var page = new RecipePage(ProjectFolder, mFolder);
        page.FollowAll();

        Assert.Equal("Sky Hold", XDocument.Load(Path.Combine(mFolder, PROPERTIES_FILE)).Descendants("Product").Single().Value);
        string assemblies = Build(page.ChangedFiles.Where(file => file.EndsWith(".cs", StringComparison.Ordinal)));
        string packedGame = Path.Combine(mFolder, "game");
        string packer = typeof(Publisher).Assembly.Location;
        RunDotnet(packer, "--keys", packedGame, Path.Combine(mFolder, "content"), packedGame);

        Assembly journeys = new GameClient.IsolatedContext(assemblies).LoadFromAssemblyName(typeof(RecipeGame).Assembly.GetName());
        MethodInfo play = journeys.GetType(typeof(RecipeGame).FullName!)!.GetMethod(nameof(RecipeGame.Play))!;
        play.Invoke(null, BindingFlags.DoNotWrapExceptions, binder: null, [packedGame], culture: null);
    }

    /// <summary>
    /// Compiles the client and the server with the recipes' code. All other projects are used as they are, because that is much faster. For
    /// the same reason the code rules aren't checked.
    /// </summary>
    /// <param name="changedFiles">The changed and new files, with their paths within the project.</param>
    /// <returns>The folder with the new assemblies.</returns>
    private string Build(IEnumerable<string> changedFiles)
    {
        string output = Path.Combine(mFolder, "bin");
        // The first folder of a file's path is the project's folder.
        IEnumerable<string> files = changedFiles.Select(file => $"""
            <Compile Remove="{ProjectFolder}/{file}" />
            <Compile Include="{mFolder}/{file}" Condition="$(MSBuildProjectDirectory.EndsWith('/{file.Split('/')[0]}'))" />
            """);
        // These lines become part of both projects, and of those that they refer to.
        string targets = mFolder.Write("recipes.targets", $"""
            <Project>
              <PropertyGroup Condition="'$(MSBuildProjectName)' == 'Client' Or '$(MSBuildProjectName)' == 'Server'">
                <IntermediateOutputPath>{mFolder}/obj/$(MSBuildProjectName)/</IntermediateOutputPath>
                <OutDir>{output}/</OutDir>
              </PropertyGroup>
              <ItemGroup>{string.Concat(files)}</ItemGroup>
            </Project>
            """);
        string build = mFolder.Write("build.proj", $"""
            <Project>
              <Target Name="Build">
                <MSBuild Projects="{ProjectFolder}/client/Client.csproj;{ProjectFolder}/server/Server.csproj"
                         Properties="BuildProjectReferences=false;RunAnalyzers=false;CustomBeforeMicrosoftCommonTargets={targets}" />
              </Target>
            </Project>
            """);
        RunDotnet("msbuild", build, "-nologo", "-verbosity:quiet");
        return output;
    }

    /// <summary>Runs a .NET program, which must succeed without errors and warnings.</summary>
    private static void RunDotnet(params string[] arguments)
    {
        var start = new ProcessStartInfo("dotnet", arguments) { RedirectStandardOutput = true, RedirectStandardError = true };
        using Process program = Process.Start(start)!;
        Task<string> output = program.StandardOutput.ReadToEndAsync();
        string errors = program.StandardError.ReadToEnd();
        program.WaitForExit();
        Assert.True(program.ExitCode == 0 && errors == "", output.Result + errors);
    }
}
