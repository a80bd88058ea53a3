using Xunit.Abstractions;
using Xunit.Sdk;

namespace Kestrun.Tests;

/// <summary>
/// Lets several processes run the journeys together, or the client's tests, as each has only one world: whoever is done with one takes
/// the next that nobody has taken.
/// </summary>
public sealed class NextTest(IMessageSink messages) : ITestCaseOrderer
{
    /// <summary>Of the folder where they note what they take. Without it one process plays all.</summary>
    private const string TAKEN = "KESTRUN_TAKEN";

    public IEnumerable<T> OrderTestCases<T>(IEnumerable<T> testCases) where T : ITestCase
    {
        IEnumerable<T> ordered = new DefaultTestCaseOrderer(messages).OrderTestCases(testCases);
        return Environment.GetEnvironmentVariable(TAKEN) is { } folder
            ? ordered.Select(test => (T)(object)new Shared((IXunitTestCase)test, folder))
            : ordered;
    }

    /// <summary>A test that runs in one process only. All else is its own.</summary>
    private sealed class Shared : LongLivedMarshalByRefObject, IXunitTestCase
    {
        private readonly IXunitTestCase mTest = null!;
        private readonly string mNote = "";

        /// <summary>The library wants it to be there.</summary>
        public Shared() { }

        public Shared(IXunitTestCase test, string folder)
        {
            mTest = test;
            mNote = Path.Combine(folder, $"{typeof(Shared).Assembly.GetName().Name} {test.UniqueID}");
        }

        public string DisplayName => mTest.DisplayName;
        public string SkipReason => mTest.SkipReason;
        public ISourceInformation SourceInformation { get => mTest.SourceInformation; set => mTest.SourceInformation = value; }
        public ITestMethod TestMethod => mTest.TestMethod;
        public object[] TestMethodArguments => mTest.TestMethodArguments;
        public Dictionary<string, List<string>> Traits => mTest.Traits;
        public string UniqueID => mTest.UniqueID;
        public Exception InitializationException => mTest.InitializationException;
        public IMethodInfo Method => mTest.Method;
        public int Timeout => mTest.Timeout;

        public Task<RunSummary> RunAsync(IMessageSink diagnostics, IMessageBus bus, object[] arguments, ExceptionAggregator errors,
            CancellationTokenSource cancellation) =>
            IsFree() ? mTest.RunAsync(diagnostics, bus, arguments, errors, cancellation) : Task.FromResult(new RunSummary());

        public void Serialize(IXunitSerializationInfo info) => mTest.Serialize(info);
        public void Deserialize(IXunitSerializationInfo info) => mTest.Deserialize(info);

        private bool IsFree()
        {
            try
            {
                new FileStream(mNote, FileMode.CreateNew).Dispose();
                return true;
            }
            catch (IOException) when (File.Exists(mNote))
            {
                return false;
            }
        }
    }
}
