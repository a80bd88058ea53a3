namespace Kestrun;

/// <summary>Named data that the states of one machine share.</summary>
public sealed class Blackboard
{
    private readonly Dictionary<string, object?> mDatasStore = [];

    [Given] public bool HaveDatas => mDatasStore.Count > 0;

    /// <summary>
    /// Returns the data with this name. Throws an exception if there is none or if it has another type.
    /// </summary>
    public T? GetData<T>(string name) => (T?)mDatasStore[name];

    public void AddData(string name, object? data) => mDatasStore[name] = data;

    public object? RemoveData(string name)
    {
        mDatasStore.Remove(name, out object? data);
        return data;
    }

    /// <summary>Replaces existing data. Does nothing if there is no data with this name.</summary>
    [Given]
    public void UpdateData(string name, object? data)
    {
        if (mDatasStore.ContainsKey(name))
            mDatasStore[name] = data;
    }

    public void Clear() => mDatasStore.Clear();
}
