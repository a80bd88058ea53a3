/*
 * Runs the tests of its own assembly through xunit's executor and turns the outcome into an exit
 * code. Main starts the run and blocks, while xunit sends messages to Results, which prints
 * failures as they come and wakes Main after the final message.
 */
using System.Reflection;
using Xunit.Abstractions;
using Xunit.Sdk;

namespace Lua.Tests;

/// <summary>Runs all tests of this program on systems without the .NET SDK, such as Wine. The script is tests/wine.</summary>
internal static class Program
{
    private static int Main()
    {
        using var framework = new XunitTestFramework(new NullMessageSink());
        using ITestFrameworkExecutor tests = framework.GetExecutor(Assembly.GetExecutingAssembly().GetName());
        using var results = new Results();
        // This returns before the tests have ended, so the counts are only valid after Wait.
        tests.RunAll(results, new DefaultOptions(), new DefaultOptions());
        results.Wait();
        Console.WriteLine($"{results.Passed} passed, {results.Failed} failed");
        // A run in which no test has passed counts as a failure, too, so finding no tests gives 1
        // and not 0.
        return results is { Passed: > 0, Failed: 0 } ? 0 : 1;
    }

    private sealed class Results : LongLivedMarshalByRefObject, IMessageSink, IDisposable
    {
        private readonly ManualResetEventSlim mEnd = new();

        public int Passed { get; private set; }
        public int Failed { get; private set; }

        public void Wait() => mEnd.Wait();
        public void Dispose() => mEnd.Dispose();

        public bool OnMessage(IMessageSinkMessage message)
        {
            switch (message)
            {
                case ITestAssemblyFinished end:
                    // The message has no count of passed tests. With 10 run, 1 failed and 2
                    // skipped, 7 have passed.
                    Passed = end.TestsRun - end.TestsFailed - end.TestsSkipped;
                    Failed = end.TestsFailed;
                    // Set only after both counts are stored, because Main reads them as soon as it
                    // wakes.
                    mEnd.Set();
                    break;
                case ITestFailed failed:
                    Console.WriteLine($"{failed.Test.DisplayName}: {string.Join('\n', failed.Messages)}");
                    break;
            }
            // False would ask xunit to cancel the run.
            return true;
        }
    }

    /// <summary>Options without any values, so that xunit uses its defaults.</summary>
    private sealed class DefaultOptions : LongLivedMarshalByRefObject, ITestFrameworkDiscoveryOptions, ITestFrameworkExecutionOptions
    {
        public TValue GetValue<TValue>(string name) => default!;
        public void SetValue<TValue>(string name, TValue value) { }
    }
}
