namespace Kestrun.Tests.Net;

/// <summary>The base of tests of the message codec, with a schema that contains each kind of field.</summary>
public abstract class SprotoTest
{
    protected const string SCHEMA = """
        # each kind of field
        .Person {
            name 0 : string
            age 1 : integer    # in years
            married 2 : boolean
            friends 3 : *Person
            scores 5 : *integer
            flags 6 : *boolean
            titles 7 : *string
            home 8 : Address
            byName 9 : *Address(city)
        }
        .Address {
            city 0 : string
            number 1 : integer
        }
        .Jumbled {
            a 0 : integer
            c 2 : integer
            b 1 : integer
        }
        greet 7 {
            request {
                person 0 : Person
            }
            response {
                text 0 : string
            }
        }
        ping 8 {
            response {
            }
        }
        say 9 {
            request {
                text 0 : string
            }
        }

        """;

    protected SpTypeManager Types { get; } = SpTypeManager.Import(SCHEMA);

    /// <summary>Creates a table with these members.</summary>
    protected static SpObject NewTable(params (string Name, object? Value)[] members)
    {
        SpObject table = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        foreach (var (name, value) in members)
            table.Insert(name, value);
        return table;
    }

    /// <summary>Creates an array with these elements.</summary>
    protected static SpObject NewArray(params object[] elements)
    {
        SpObject array = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        foreach (object element in elements)
            array.Append(element);
        return array;
    }

    /// <summary>Returns the encoded bytes as hexadecimal text, or null if the object can't be encoded.</summary>
    protected string? Encode(string type, SpObject obj)
    {
        var stream = new SpStream(4096);
        bool isEncoded = Types.Codec.Encode(Types.GetType(type), obj, stream);
        return isEncoded ? Convert.ToHexString(stream.Buffer, 0, stream.Length) : null;
    }

    /// <param name="hex">The bytes as hexadecimal text, which may contain spaces.</param>
    protected SpObject? Decode(string type, string hex)
    {
        byte[] bytes = Convert.FromHexString(hex.Replace(" ", ""));
        return Types.Codec.Decode(type, new SpStream(bytes, 0, bytes.Length, bytes.Length));
    }
}
