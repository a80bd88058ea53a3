using Newtonsoft.Json.Linq;

namespace Kestrun.Config;

/// <summary>
/// Base class of all configuration records. A record has a public field for each column that it needs from its table.
/// Code that creates a record fills the fields and then calls <see cref="ProcessOnLoad(JToken)"/> or
/// <see cref="StreamOnLoad"/>, where a subclass can compute further values.
/// </summary>
[Given]
public class KxConfig
{
    /// <summary>Returns the record class with this name, or null if there is none.</summary>
    public static Type? FindClass(string name) => typeof(KxConfig).Assembly.GetType($"Kestrun.Config.{name}");

    /// <summary>Called with the record's JSON value after the fields have been filled.</summary>
    public virtual void ProcessOnLoad(JToken data)
    {
    }

    /// <inheritdoc cref="ProcessOnLoad(JToken)"/>
    public void ProcessOnLoad(JsonValue data) => ProcessOnLoad(JToken.Parse(data.ToJson()));

    /// <summary>Called with the record's decoded row or, in an array table, with the list of its rows.</summary>
    public virtual void StreamOnLoad(bool isArray, object? data)
    {
        if (data is null)
            LogHelper.Error("KxConfig load error");
        else if (!isArray)
            StreamCfgTool.ParseConfig(this, data);
    }
}
