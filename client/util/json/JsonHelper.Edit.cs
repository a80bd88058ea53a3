namespace Kestrun;

/// <content>Changes JSON documents. A path consists of the names that lead to a member, separated by '/'.</content>
public static partial class JsonHelper
{
    /// <summary>An object from which members will be deleted, and its position in the document.</summary>
    private sealed record Deletion(JsonValue Node, JsonValue? Parent, string NameInParent, int Depth)
    {
        public List<string> Names { get; } = [];
    }

    /// <summary>Sets a member, and creates the missing objects on the path to it.</summary>
    [Given]
    public static bool SaveJsonData(JsonValue rootJsonData, string keyPath, JsonValue? newJsonData)
    {
        string[] names = keyPath.Split('/');
        JsonValue node = rootJsonData;
        foreach (string name in names.AsSpan(0, names.Length - 1))
        {
            JsonValue? next = GetMemberOrNull(node, name);
            if (next == null)
            {
                next = new JsonValue();
                node[name] = next;
            }
            node = next;
        }
        node[names[^1]] = newJsonData;
        return true;
    }

    /// <summary>
    /// Returns a copy of an object without the members that have these names. The original object keeps these members,
    /// but their values are replaced by a text that marks them as deleted.
    /// </summary>
    public static JsonValue? DeleteKey(JsonValue? data, IReadOnlyList<string> keys)
    {
        if (data is not { IsObject: true })
            return data;

        // Only the copy loses the members. Code that still uses the original object finds this text in their place.
        foreach (string key in keys)
        {
            if (data.Has(key))
                data[key] = $"[{key}] deleted";
        }
        JsonValue copy = JsonValue.Parse(data.ToJson())!;
        foreach (string key in keys)
            copy.Remove(key);
        return copy;
    }

    public static JsonValue? DeleteKey(JsonValue? data, string key) => DeleteKey(data, [key]);

    /// <summary>Deletes the members to which the paths lead. A path that doesn't exist is ignored.</summary>
    /// <returns>A new root if members of the root itself were deleted, else the given root.</returns>
    [Given]
    public static JsonValue? DeleteKeyPaths(JsonValue? rootJsonData, IReadOnlyList<string> keyPaths)
    {
        if (rootJsonData == null)
            return null;

        var deletions = new Dictionary<JsonValue, Deletion>(ReferenceEqualityComparer.Instance);
        foreach (string keyPath in keyPaths)
            AddDeletion(deletions, rootJsonData, keyPath.Split('/'));

        // An object that loses members is replaced by a copy. Begin with the innermost objects, so that the copies of
        // the outer objects contain the new inner ones.
        JsonValue result = rootJsonData;
        foreach (Deletion deletion in deletions.Values.OrderByDescending(d => d.Depth))
        {
            JsonValue rest = DeleteKey(deletion.Node, deletion.Names)!;
            if (deletion.Parent == null)
                result = rest;
            else
                deletion.Parent[deletion.NameInParent] = rest;
        }
        return result;
    }

    private static void AddDeletion(Dictionary<JsonValue, Deletion> deletions, JsonValue root, string[] names)
    {
        JsonValue node = root;
        JsonValue? parent = null;
        string nameInParent = "";
        foreach (string name in names.AsSpan(0, names.Length - 1))
        {
            JsonValue? next = GetMemberOrNull(node, name);
            if (next == null)
                return;
            parent = node;
            nameInParent = name;
            node = next;
        }

        if (!deletions.TryGetValue(node, out Deletion? deletion))
        {
            deletion = new Deletion(node, parent, nameInParent, Depth: names.Length);
            deletions.Add(node, deletion);
        }
        deletion.Names.Add(names[^1]);
    }

    /// <summary>
    /// Returns an array without the elements whose member <paramref name="checkKey"/> has the text of one of the keys.
    /// </summary>
    [Given]
    public static JsonValue DeleteArrKey(JsonValue data, IReadOnlyList<string>? keys, string checkKey)
    {
        if (keys == null || keys.Count == 0)
            return data;

        JsonValue result = JsonValue.CreateArray();
        for (int i = 0; i < data.Count; i++)
        {
            JsonValue? element = data[i];
            if (element == null || !keys.Contains(element[checkKey]?.ToString()))
                result.Add(element);
        }
        return result;
    }

    /// <summary>
    /// Returns the index of the first element whose member <paramref name="checkKey"/> has this text, or -1 if there is
    /// none.
    /// </summary>
    [Given]
    public static int GetArrDataIndex(JsonValue data, string checkKey, string checkValue)
    {
        if (!data.IsArray)
            return -1;
        for (int i = 0; i < data.Count; i++)
        {
            JsonValue? element = data[i];
            if (element != null && element[checkKey]?.ToString() == checkValue)
                return i;
        }
        return -1;
    }

    private static JsonValue? GetMemberOrNull(JsonValue node, string name) => node.Has(name) ? node[name] : null;
}
