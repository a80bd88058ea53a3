using System.Globalization;
using System.Reflection;

namespace Kestrun;

/// <content>Copies and compares objects by their fields.</content>
public static partial class MathHelper
{
    private const BindingFlags ALL_FIELDS =
        BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    public static T DeepClone<T>(T? obj) =>
        obj == null ? throw new ArgumentNullException(null, "Object is null") : (T)CloneProcedure(obj)!;

    /// <summary>
    /// Copies an object and all objects that it refers to. An object that is referred to twice is copied twice, so
    /// objects that refer to each other in a circle would be copied without end. If a field is null, the copy keeps the
    /// value that its constructor has set.
    /// </summary>
    public static object? CloneProcedure(object? obj)
    {
        if (obj == null || IsSimpleValue(obj))
            return obj;
        if (obj is Array array)
            return CloneArray(array);

        object copy = Activator.CreateInstance(obj.GetType(), nonPublic: true)!;
        foreach (FieldInfo field in GetAllFields(obj.GetType()))
        {
            // If the field is null, the copy keeps the value that its constructor has set.
            if (field.GetValue(obj) is { } value)
                field.SetValue(copy, CloneProcedure(value));
        }
        return copy;
    }

    private static Array CloneArray(Array array)
    {
        var copy = Array.CreateInstance(array.GetType().GetElementType()!, array.Length);
        for (int i = 0; i < array.Length; i++)
            copy.SetValue(CloneProcedure(array.GetValue(i)), i);
        return copy;
    }

    [Given] public static bool SerializableObjectEqual(object? obj1, object? obj2) =>
        ByteArrayEqual(SerializedByteArray(obj1), SerializedByteArray(obj2));

    public static bool ByteArrayEqual(byte[] a, byte[] b) => a.AsSpan().SequenceEqual(b);

    /// <summary>
    /// Returns the types and values of an object as bytes. The only use of these bytes is to compare them with the
    /// bytes of another object.
    /// </summary>
    public static byte[] SerializedByteArray(object? obj)
    {
        var stream = new MemoryStream();
        using var writer = new BinaryWriter(stream);
        Write(writer, obj, new Dictionary<object, int>(ReferenceEqualityComparer.Instance));
        writer.Flush();
        return stream.ToArray();
    }

    private static void Write(BinaryWriter writer, object? obj, Dictionary<object, int> written)
    {
        writer.Write(obj?.GetType().FullName ?? "");
        if (obj == null)
            return;
        if (IsSimpleValue(obj))
        {
            writer.Write(Convert.ToString(obj, CultureInfo.InvariantCulture)!);
            return;
        }
        // If an object was written before, only its number is written. This also makes circular references possible.
        bool isNew = written.TryAdd(obj, written.Count);
        writer.Write(written[obj]);
        if (!isNew)
            return;

        if (obj is Array array)
        {
            writer.Write(array.Length);
            foreach (object? element in array)
                Write(writer, element, written);
            return;
        }
        foreach (FieldInfo field in GetAllFields(obj.GetType()))
            Write(writer, field.GetValue(obj), written);
    }

    private static bool IsSimpleValue(object obj) =>
        obj is string || obj.GetType() is { IsPrimitive: true } or { IsEnum: true };

    /// <summary>Returns the fields of a type and of all its base types.</summary>
    private static IEnumerable<FieldInfo> GetAllFields(Type? type)
    {
        for (; type != null; type = type.BaseType)
        {
            foreach (FieldInfo field in type.GetFields(ALL_FIELDS))
                yield return field;
        }
    }
}
