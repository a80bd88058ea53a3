namespace Engine;

/// <summary>Says what would be right, to whoever wrote something into a file that can't be used.</summary>
public static class Advice
{
    private static readonly Dictionary<Type, string> mForms = new()
    {
        [typeof(bool)] = "true or false",
        [typeof(string)] = "a text in quotes",
        [typeof(float)] = "a number",
        [typeof(double)] = "a number",
        [typeof(int)] = "a whole number",
        [typeof(long)] = "a whole number",
        [typeof(ulong)] = "a whole number, 0 or more",
        [typeof(FloatRange)] = "a number, or a list of two",
        [typeof(Vector2)] = "a list of 2 numbers",
        [typeof(Vector3)] = "a list of 3 numbers",
        [typeof(Vector4)] = "a list of 4 numbers",
        [typeof(Rect)] = "a list of 4 numbers",
        [typeof(Quaternion)] = "a list of 3 angles",
        [typeof(Color)] = "a colour such as \"E0B15A\", or \"E0B15A80\" for half of it",
        [typeof(Color32)] = "a colour such as \"E0B15A\", or \"E0B15A80\" for half of it",
    };

    /// <summary>How a value is written, to follow "isn't".</summary>
    public static string FormOf(Type type)
    {
        if (mForms.TryGetValue(type, out string? form))
            return form;
        if (type.IsEnum)
            return $"one of {string.Join(", ", Enum.GetNames(type))}";
        if (type.IsArray)
            return $"a list, each item {FormOf(type.GetElementType()!)}";
        return type.IsAssignableTo(typeof(EngineObject)) ? $"the path of a {type.Name}" : "an object in braces";
    }

    /// <summary>The end of a message about a name that there isn't: the known one that is most like it, if any is.</summary>
    /// <param name="share">One letter of so many may be wrong.</param>
    public static string Meant(string name, IEnumerable<string> known, int share = 3)
    {
        (string Name, int Distance) best = ("", (name.Length + share - 1) / share + 1);
        foreach (string one in known)
        {
            if (Math.Abs(one.Length - name.Length) >= best.Distance)
                continue;
            int distance = Distance(name.ToLowerInvariant(), one.ToLowerInvariant());
            if (distance < best.Distance)
                best = (one, distance);
        }
        return best.Name == "" ? "" : $"; perhaps \"{best.Name}\" is meant";
    }

    /// <summary>How many letters have to be added, taken away or replaced.</summary>
    private static int Distance(string from, string to)
    {
        int[] last = [.. Enumerable.Range(0, to.Length + 1)];
        foreach ((int i, char letter) in from.Index())
        {
            int[] row = [i + 1, .. last[1..]];
            for (int j = 0; j < to.Length; j++)
                row[j + 1] = Math.Min(Math.Min(row[j], last[j + 1]) + 1, last[j] + (letter == to[j] ? 0 : 1));
            last = row;
        }
        return last[^1];
    }
}
