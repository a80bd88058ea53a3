using System.Globalization;
using BenchmarkDotNet.Running;
using Kestrun.Benchmarks;

if (args is ["mutations", var count])
    return Mutations.Run(long.Parse(count, CultureInfo.InvariantCulture));
if (args is ["damage", var flips])
    return DamagedContent.Run(int.Parse(flips, CultureInfo.InvariantCulture));
if (args is ["damaged", var kind, var tries])
    return DamagedContent.Read(kind, int.Parse(tries, CultureInfo.InvariantCulture));
if (args is ["events", var events])
    return DamagedEvents.Run(long.Parse(events, CultureInfo.InvariantCulture));
if (args is ["story", var minutes, var times])
    return Retelling.Run(
        int.Parse(minutes, CultureInfo.InvariantCulture), int.Parse(times, CultureInfo.InvariantCulture));
if (args is ["lives", var lives])
    return Lives.Run(int.Parse(lives, CultureInfo.InvariantCulture));
if (args is ["opening", var bundles, var scene])
    return Opening.Run(bundles, scene);
if (args is ["pictures", var crowd])
    return Pictures.Run(int.Parse(crowd, CultureInfo.InvariantCulture));
if (args is ["views", var frames, ..])
    return Views.Run(int.Parse(frames, CultureInfo.InvariantCulture), args.ElementAtOrDefault(2) ?? "all",
        args.ElementAtOrDefault(3));
if (args is ["stories", var stories, var calling, ..])
{
    return Stories.Run(
        int.Parse(stories, CultureInfo.InvariantCulture), int.Parse(calling, CultureInfo.InvariantCulture),
        first: args.Length > 3 ? int.Parse(args[3], CultureInfo.InvariantCulture) : 1);
}
if (args is ["duels", var duels, var duelist])
    return Duels.Run(int.Parse(duels, CultureInfo.InvariantCulture), int.Parse(duelist, CultureInfo.InvariantCulture));
if (args is ["crossing"])
    return Crossing.Run();
if (args is ["onlookers", var span, var delay])
    return Onlookers.Run(int.Parse(span, CultureInfo.InvariantCulture), int.Parse(delay, CultureInfo.InvariantCulture));
if (args is ["friends", var first, var last])
    return Companions.Run(int.Parse(first, CultureInfo.InvariantCulture), int.Parse(last, CultureInfo.InvariantCulture));
if (args is ["web", var folder])
    return DownloadBenchmarks.Serve(folder);
if (args is ["hour", var length])
    return Hour.Run(int.Parse(length, CultureInfo.InvariantCulture));
if (args is ["updates", var playing])
    return Updates.Run(int.Parse(playing, CultureInfo.InvariantCulture));

// Everything: dotnet run -c Release --project benchmarks -- --filter '*'
BenchmarkSwitcher.FromAssembly(typeof(Program).Assembly).Run(args);
return 0;
