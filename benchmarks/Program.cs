using System.Globalization;
using BenchmarkDotNet.Running;
using Kestrun.Benchmarks;

if (args is ["mutations", var count])
    return Mutations.Run(long.Parse(count, CultureInfo.InvariantCulture));
if (args is ["opening", var bundles, var scene])
    return Opening.Run(bundles, scene);

// Everything: dotnet run -c Release --project benchmarks -- --filter '*'
BenchmarkSwitcher.FromAssembly(typeof(Program).Assembly).Run(args);
return 0;
