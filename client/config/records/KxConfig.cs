using Newtonsoft.Json.Linq;

namespace Kestrun.Config;

/// <summary>
/// Base of every configuration record: a carrier of public fields named like the columns of its table. Whoever makes a
/// record fills the fields and then calls one of the hooks, in which a class derives what its table doesn't hold.
/// </summary>
[Given]
public class KxConfig
{
    /// <summary>The record class of that name, or null.</summary>
    public static Type? FindClass(string name) => typeof(KxConfig).Assembly.GetType($"Kestrun.Config.{name}");

    /// <summary>Called with the record's JSON value, after its members have filled the fields.</summary>
    public virtual void ProcessOnLoad(JToken data)
    {
    }

    /// <inheritdoc cref="ProcessOnLoad(JToken)"/>
    public void ProcessOnLoad(JsonValue data) => ProcessOnLoad(JToken.Parse(data.ToJson()));

    /// <summary>Called with the record's decoded row, or with the list of its rows in an array table.</summary>
    public virtual void StreamOnLoad(bool isArray, object? data)
    {
        if (data is null)
            LogHelper.Error("KxConfig load error");
        else if (!isArray)
            StreamCfgTool.ParseConfig(this, data);
    }
}
