namespace Engine;

/// <summary>Creates hints for error messages about mistakes in the files of a game.</summary>
public static class Advice
{
    private static readonly Dictionary<Type, string> mValueDescriptions = new()
    {
        [typeof(bool)] = "true or false",
        [typeof(string)] = "a text in quotes",
        [typeof(float)] = "a number",
        [typeof(double)] = "a number",
        [typeof(int)] = "a whole number",
        [typeof(long)] = "a whole number",
        [typeof(ulong)] = "a whole number, 0 or more",
        [typeof(FloatRange)] = "a number or a list of 2 numbers",
        [typeof(Vector2)] = "a list of 2 numbers",
        [typeof(Vector3)] = "a list of 3 numbers",
        [typeof(Vector4)] = "a list of 4 numbers",
        [typeof(Rect)] = "a list of 4 numbers",
        [typeof(Quaternion)] = "a list of 3 angles",
        [typeof(Color)] = "a colour such as \"E0B15A\", or \"E0B15A80\" with 50 % opacity",
        [typeof(Color32)] = "a colour such as \"E0B15A\", or \"E0B15A80\" with 50 % opacity",
    };

    /// <summary>
    /// Returns a description of what a value of this type looks like in a file, such as "a whole number". Error
    /// messages of the form "this isn't a whole number" end with it.
    /// </summary>
    public static string DescribeValue(Type type)
    {
        if (mValueDescriptions.TryGetValue(type, out string? description))
            return description;
        if (type.IsEnum)
            return $"one of {string.Join(", ", Enum.GetNames(type))}";
        if (type.IsArray)
            return $"a list in which each item is {DescribeValue(type.GetElementType()!)}";
        return type.IsAssignableTo(typeof(EngineObject)) ? $"the path of a {type.Name}" : "an object in braces";
    }

    /// <summary>
    /// Returns the end of an error message about an unknown name: it suggests the known name that is most similar.
    /// Returns an empty text if no known name is similar enough.
    /// </summary>
    /// <param name="lettersPerMistake">
    /// How similar the name must be. With a value of 3, a name of 9 letters may have 3 wrong ones.
    /// </param>
    public static string SuggestClosest(string name, IEnumerable<string> known, int lettersPerMistake = 3)
    {
        int maxDistance = (name.Length + lettersPerMistake - 1) / lettersPerMistake;
        string closest = "";
        int smallestDistance = maxDistance + 1;
        foreach (string candidate in known)
        {
            // The distance is never smaller than the difference between the lengths.
            if (Math.Abs(candidate.Length - name.Length) >= smallestDistance)
                continue;
            int distance = GetEditDistance(name.ToLowerInvariant(), candidate.ToLowerInvariant());
            if (distance < smallestDistance)
            {
                closest = candidate;
                smallestDistance = distance;
            }
        }
        return closest == "" ? "" : $"; did you mean \"{closest}\"?";
    }

    /// <summary>Counts the letters that must be added, removed or replaced to get from one text to the other.</summary>
    private static int GetEditDistance(string from, string to)
    {
        // Item j is the distance from the letters of "from" that were handled so far to the first j letters of "to".
        int[] distances = [.. Enumerable.Range(0, to.Length + 1)];
        for (int i = 0; i < from.Length; i++)
        {
            int[] next = new int[to.Length + 1];
            next[0] = i + 1;
            for (int j = 0; j < to.Length; j++)
            {
                int afterAdding = next[j] + 1;
                int afterRemoving = distances[j + 1] + 1;
                int afterReplacing = distances[j] + (from[i] == to[j] ? 0 : 1);
                next[j + 1] = Math.Min(Math.Min(afterAdding, afterRemoving), afterReplacing);
            }
            distances = next;
        }
        return distances[^1];
    }
}
