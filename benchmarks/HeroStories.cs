using Kestrun.Journeys;

namespace Kestrun.Benchmarks;

/// <summary>
/// Lets a hero act at random in offline mode: dotnet run -c Release --project benchmarks -- stories 300 1. The numbers are those
/// of the stories and of the hero's calling; a third one sets the first seed. A story fails if the hero can't walk, roll
/// or attack at its end. The shortest version of each failed story is printed.
/// </summary>
internal static class HeroStories
{
    public static int Run(int count, int calling, int firstSeed)
    {
        using var run = new OfflineRun(calling);
        var control = new HeroControl(run.Host);
        control.Prepare();
        int failed = 0;
        for (int seed = firstSeed; seed < firstSeed + count; seed++)
        {
            bool hasSucceeded = Play(new RandomInputStory(control, seed));
            if (!hasSucceeded)
                failed++;
        }
        Console.WriteLine($"{count} stories, {failed} of them failed, {run.Errors} errors");
        return failed + run.Errors == 0 ? 0 : 1;
    }

    private static bool Play(RandomInputStory story)
    {
        string? fault = story.PlayAndCheck();
        if (fault is null)
            return true;
        story.RemoveIrrelevantSteps();
        Console.WriteLine($"At the end the hero {fault}. {story}");
        return false;
    }
}
