using Xunit.Abstractions;
using Xunit.Sdk;

namespace Kestrun.Tests;

/// <summary>
/// Lets several processes share the tests of a project. As each process has only one world, it can't run them side by side itself.
/// Each process goes through all tests, and runs those that no other process has taken yet.
/// </summary>
public sealed class SharedTestOrderer(IMessageSink messages) : ITestCaseOrderer
{
    /// <summary>
    /// The environment variable with the folder where the processes mark the tests that they take. Without it, this process runs all.
    /// </summary>
    private const string TAKEN_FOLDER_VARIABLE = "KESTRUN_TAKEN";

    public IEnumerable<T> OrderTestCases<T>(IEnumerable<T> testCases) where T : ITestCase
    {
        IEnumerable<T> ordered = new DefaultTestCaseOrderer(messages).OrderTestCases(testCases);
        string? takenFolder = Environment.GetEnvironmentVariable(TAKEN_FOLDER_VARIABLE);
        if (takenFolder is null)
            return ordered;
        return ordered.Select(test => (T)(object)new SharedTest((IXunitTestCase)test, takenFolder));
    }

    /// <summary>Wraps a test so that it runs only in the process that takes it first.</summary>
    private sealed class SharedTest : LongLivedMarshalByRefObject, IXunitTestCase
    {
        private readonly IXunitTestCase mTest = null!;
        /// <summary>The path of the file that marks this test as taken.</summary>
        private readonly string mTakenFile = "";

        /// <summary>The test library requires this constructor.</summary>
        public SharedTest() { }

        public SharedTest(IXunitTestCase test, string takenFolder)
        {
            mTest = test;
            mTakenFile = Path.Combine(takenFolder, $"{typeof(SharedTest).Assembly.GetName().Name} {test.UniqueID}");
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
            CancellationTokenSource cancellation)
        {
            bool isTaken = TryTake();
            return isTaken ? mTest.RunAsync(diagnostics, bus, arguments, errors, cancellation) : Task.FromResult(new RunSummary());
        }

        public void Serialize(IXunitSerializationInfo info) => mTest.Serialize(info);
        public void Deserialize(IXunitSerializationInfo info) => mTest.Deserialize(info);

        /// <summary>Creates the file that marks this test as taken. Only one process can do that.</summary>
        /// <returns>False if another process has taken the test.</returns>
        private bool TryTake()
        {
            try
            {
                new FileStream(mTakenFile, FileMode.CreateNew).Dispose();
                return true;
            }
            catch (IOException) when (File.Exists(mTakenFile))
            {
                return false;
            }
        }
    }
}
