namespace Kestrun;

/// <summary>Named data that the states of one machine share.</summary>
public sealed class Blackboard
{
    private readonly Dictionary<string, object?> mDatasStore = [];

    [Given] public bool HaveDatas => mDatasStore.Count > 0;

    /// <summary>The data of that name. An unknown name or another type is an error.</summary>
    public T? GetData<T>(string name) => (T?)mDatasStore[name];

    public void AddData(string name, object? data) => mDatasStore[name] = data;

    public object? RemoveData(string name)
    {
        mDatasStore.Remove(name, out object? data);
        return data;
    }

    /// <summary>Replaces data that is there already, and does nothing otherwise.</summary>
    [Given]
    public void UpdateData(string name, object? data)
    {
        if (mDatasStore.ContainsKey(name))
            mDatasStore[name] = data;
    }

    public void Clear() => mDatasStore.Clear();
}
