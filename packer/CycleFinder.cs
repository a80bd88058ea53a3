namespace Kestrun.Packer;

/// <summary>Finds circular dependencies, for example between bundles or between scripts.</summary>
internal static class CycleFinder
{
    /// <returns>The cycles. The first name of each cycle is also the last one.</returns>
    public static List<string[]> Find(IEnumerable<string> names, Func<string, IEnumerable<string>> getNeeds)
    {
        var cycles = new List<string[]>();
        var visited = new HashSet<string>();
        // The current name, and before it the names that have led to it.
        var path = new List<string>();
        foreach (string name in names)
            Visit(name);
        return cycles;

        void Visit(string name)
        {
            int start = path.IndexOf(name);
            if (start >= 0)
            {
                cycles.Add([.. path[start..], name]);
                return;
            }
            bool isNew = visited.Add(name);
            if (!isNew)
                return;
            path.Add(name);
            foreach (string next in getNeeds(name))
                Visit(next);
            path.RemoveAt(path.Count - 1);
        }
    }
}
