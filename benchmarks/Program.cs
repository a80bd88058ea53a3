using System.Globalization;
using BenchmarkDotNet.Configs;
using BenchmarkDotNet.Jobs;
using BenchmarkDotNet.Running;
using Kestrun.Benchmarks;

if (args is ["mutations", var count])
    return Mutations.Run(long.Parse(count, CultureInfo.InvariantCulture));

// Everything: dotnet run -c Release --project benchmarks -- --filter '*'
// Collecting in the background would charge steady frames with a few bytes that nobody allocated.
Job job = Job.Default.WithGcConcurrent(false).AsDefault();
BenchmarkSwitcher.FromAssembly(typeof(Program).Assembly).Run(args, DefaultConfig.Instance.AddJob(job));
return 0;
