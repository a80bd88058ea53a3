using Newtonsoft.Json.Linq;
using Stream;

namespace Kestrun.Config;

/// <summary>
/// A record that consists of several rows. A subclass puts each row into the list or dictionary that its callers need.
/// </summary>
public abstract class KxListConfig<TRow> : KxConfig where TRow : class, new()
{
    public sealed override void ProcessOnLoad(JToken data)
    {
        base.ProcessOnLoad(data);
        foreach (var element in data as JArray ?? [])
        {
            if (element.ToObject<TRow>(ConfigHelper.jsonSerializer) is { } row)
                AddRow(row);
        }
    }

    public sealed override void StreamOnLoad(bool isArray, object? data)
    {
        base.StreamOnLoad(isArray, data);
        foreach (var row in data as IReadOnlyList<StreamRow> ?? [])
            AddRow(StreamCfgTool.ParseStream<TRow>(row));
    }

    protected abstract void AddRow(TRow row);
}
