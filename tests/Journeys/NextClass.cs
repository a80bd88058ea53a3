using Xunit.Abstractions;
using Xunit.Sdk;

namespace Kestrun.Journeys;

/// <summary>
/// Lets several processes run the journeys together, or the client's tests, as each has only one world: when one is done with a
/// class, it takes the next that nobody has taken.
/// </summary>
public sealed class NextClass(IMessageSink messages) : ITestCaseOrderer
{
    /// <summary>Of the folder where they note what they take. Without it one process plays all.</summary>
    private const string TAKEN = "KESTRUN_TAKEN";

    public IEnumerable<T> OrderTestCases<T>(IEnumerable<T> testCases) where T : ITestCase => IsFree(testCases.First())
        ? new DefaultTestCaseOrderer(messages).OrderTestCases(testCases)
        : [];

    private static bool IsFree(ITestCase first)
    {
        if (Environment.GetEnvironmentVariable(TAKEN) is not { } folder)
            return true;
        string note = Path.Combine(folder, $"{typeof(NextClass).Assembly.GetName().Name} {first.TestMethod.TestClass.Class.Name}");
        try
        {
            new FileStream(note, FileMode.CreateNew).Dispose();
            return true;
        }
        catch (IOException) when (File.Exists(note))
        {
            return false;
        }
    }
}
