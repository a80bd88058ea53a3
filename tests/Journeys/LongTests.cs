using Xunit.Abstractions;

namespace Kestrun.Journeys;

/// <summary>
/// The collection of the longest tests. They run before all others, so that the processes that share the tests end at about the same time.
/// </summary>
[CollectionDefinition(NAME, DisableParallelization = true)]
public sealed class LongTests : ITestCollectionOrderer
{
    public const string NAME = "Long";

    public IEnumerable<ITestCollection> OrderTestCollections(IEnumerable<ITestCollection> collections) =>
        collections.OrderByDescending(collection => collection.DisplayName == NAME);
}
