using Kestrun.Config;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>The way to the configuration for everyone who reads it.</summary>
public static class ConfigHelper
{
    /// <summary>Fills records from JSON. Lists that a record begins with are replaced, never added to.</summary>
    public static JsonSerializer jsonSerializer { get; } =
        JsonSerializer.Create(new JsonSerializerSettings { ObjectCreationHandling = ObjectCreationHandling.Replace });

    /// <summary>The parameter table; null until the configuration begins to load.</summary>
    public static KeyValueConfig? GetParamConfig() => null;

    /// <summary>A record from its JSON value. An array is left to the record itself.</summary>
    public static T ParseConfig<T>(JToken token) where T : KxConfig => (T)ParseConfig(typeof(T), token);

    internal static KxConfig ParseConfig(Type type, JToken token)
    {
        var record = (KxConfig)Activator.CreateInstance(type, nonPublic: true)!;
        if (token is not JArray)
            jsonSerializer.Populate(token.CreateReader(), record);
        record.ProcessOnLoad(token);
        return record;
    }

    /// <summary>An object whose public properties hold the row's values as they stand.</summary>
    public static T ParseStream<T>(IReadOnlyDictionary<string, object?> row) where T : new()
    {
        object target = new T();
        foreach (var (column, value) in row)
            typeof(T).GetProperty(column)?.SetValue(target, value);
        return (T)target;
    }
}
