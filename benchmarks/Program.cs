/*
 * Chooses a check by the first argument and returns its result as the exit code. A pattern without
 * dots matches only the exact number of arguments, so a command with one too few or too many isn't
 * recognised and goes to the benchmark library instead.
 */
using System.Globalization;
using BenchmarkDotNet.Running;
using Kestrun.Benchmarks;

switch (args)
{
    case ["mutations", var inputs]:
        return DamagedMessages.Run(long.Parse(inputs, CultureInfo.InvariantCulture));
    case ["damage", var files]:
        return DamagedContent.Run(ParseInt(files));
    case ["damaged", var kind, var files]:
        return DamagedContent.Read(kind, ParseInt(files));
    case ["events", var events]:
        return DamagedEvents.Run(long.Parse(events, CultureInfo.InvariantCulture));
    case ["story", var minutes, var repetitions]:
        return RepeatedEvents.Run(ParseInt(minutes), ParseInt(repetitions));
    case ["lives", var repetitions]:
        return CrowdTurnover.Run(ParseInt(repetitions));
    case ["opening", var bundles, var scene]:
        return SceneOpening.Run(bundles, scene);
    case ["pictures", var entities]:
        return ValleyFrames.Run(ParseInt(entities));
    case ["views", var frames, ..]:
        // Only the number of frames is required: "views 100" passes "all" and null for the rest.
        return Views.Run(ParseInt(frames), args.ElementAtOrDefault(2) ?? "all", args.ElementAtOrDefault(3));
    case ["stories", var stories, var calling, ..]:
        // The seed is optional: "stories 5 1" starts with seed 1, "stories 5 1 40" with seed 40.
        return HeroStories.Run(ParseInt(stories), ParseInt(calling), firstSeed: args.Length > 3 ? ParseInt(args[3]) : 1);
    case ["duels", var repetitions, var calling]:
        return Duels.Run(ParseInt(repetitions), ParseInt(calling));
    case ["crossing"]:
        return ValleyCrossing.Run();
    case ["onlookers", var minutes, var delay]:
        // The exit code is the number of different kinds of fault, so 0 means that none was
        // counted.
        return Onlookers.Run(ParseInt(minutes), ParseInt(delay));
    case ["friends", var firstSeed, var lastSeed]:
        return FriendStories.Run(ParseInt(firstSeed), ParseInt(lastSeed));
    case ["web", var folder]:
        return DownloadBenchmarks.RunServer(folder);
    case ["hour", var minutes]:
        return LongPlay.Run(ParseInt(minutes));
    case ["updates", var minutes]:
        return RepeatedUpdates.Run(ParseInt(minutes));
}

// All other arguments are those of the benchmark library. This runs all benchmarks:
// dotnet run -c Release --project benchmarks -- --filter '*'
BenchmarkSwitcher.FromAssembly(typeof(Program).Assembly).Run(args);
return 0;

// Numbers are read alike under any system language. Text that isn't an integer throws before the
// check starts.
static int ParseInt(string text) => int.Parse(text, CultureInfo.InvariantCulture);
