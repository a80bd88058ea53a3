namespace Kestrun;

/// <content>Edits a document by the names that lead to a member, joined by '/'.</content>
public static partial class JsonHelper
{
    /// <summary>An object that loses members, and where it sits.</summary>
    private sealed record Deletion(JsonValue Node, JsonValue? Parent, string NameInParent, int Depth)
    {
        public List<string> Names { get; } = [];
    }

    /// <summary>Sets a member, and makes the objects on the way to it that are missing.</summary>
    [Given]
    public static bool SaveJsonData(JsonValue rootJsonData, string keyPath, JsonValue? newJsonData)
    {
        string[] names = keyPath.Split('/');
        JsonValue node = rootJsonData;
        foreach (string name in names.AsSpan(0, names.Length - 1))
        {
            if (GetMemberOrNull(node, name) is not { } next)
                node[name] = next = new JsonValue();
            node = next;
        }
        node[names[^1]] = newJsonData;
        return true;
    }

    /// <summary>
    /// A copy of an object without some of its members. The given object keeps them, with a mark in place of their
    /// values.
    /// </summary>
    public static JsonValue? DeleteKey(JsonValue? data, IReadOnlyList<string> keys)
    {
        if (data is not { IsObject: true })
            return data;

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

    /// <summary>Deletes the members at the ends of all paths; a path that leads nowhere is skipped.</summary>
    /// <returns>A new root when the root itself lost members, else the given one.</returns>
    [Given]
    public static JsonValue? DeleteKeyPaths(JsonValue? rootJsonData, IReadOnlyList<string> keyPaths)
    {
        if (rootJsonData == null)
            return null;

        var deletions = new Dictionary<JsonValue, Deletion>(ReferenceEqualityComparer.Instance);
        foreach (string keyPath in keyPaths)
            AddDeletion(deletions, rootJsonData, keyPath.Split('/'));

        // An object that loses members is replaced by a copy, so the innermost ones come first: their copies then are
        // part of the outer ones.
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
            if (GetMemberOrNull(node, name) is not { } next)
                return;
            (parent, nameInParent, node) = (node, name, next);
        }
        if (!deletions.TryGetValue(node, out Deletion? deletion))
            deletions.Add(node, deletion = new Deletion(node, parent, nameInParent, names.Length));
        deletion.Names.Add(names[^1]);
    }

    /// <summary>
    /// An array without the elements whose member <paramref name="checkKey"/> reads as one of the keys.
    /// </summary>
    [Given]
    public static JsonValue DeleteArrKey(JsonValue data, IReadOnlyList<string>? keys, string checkKey)
    {
        if (keys == null || keys.Count == 0)
            return data;

        JsonValue result = JsonValue.NewArray();
        for (int i = 0; i < data.Count; i++)
        {
            JsonValue? element = data[i];
            if (element == null || !keys.Contains(element[checkKey]?.ToString()))
                result.Add(element);
        }
        return result;
    }

    /// <summary>The place of the first element whose member reads as the value, -1 when there is none.</summary>
    [Given]
    public static int GetArrDataIndex(JsonValue data, string checkKey, string checkValue)
    {
        if (!data.IsArray)
            return -1;
        for (int i = 0; i < data.Count; i++)
        {
            if (data[i] is { } element && element[checkKey]?.ToString() == checkValue)
                return i;
        }
        return -1;
    }

    private static JsonValue? GetMemberOrNull(JsonValue node, string name) => node.Has(name) ? node[name] : null;
}
