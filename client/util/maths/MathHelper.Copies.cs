using System.Globalization;
using System.Reflection;

namespace Kestrun;

/// <content>Copies and comparisons of whole objects by their fields.</content>
public static partial class MathHelper
{
    private const BindingFlags FIELDS =
        BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    public static T DeepClone<T>(T? obj) =>
        obj == null ? throw new ArgumentNullException(null, "Object is null") : (T)CloneProcedure(obj)!;

    /// <summary>
    /// Copies an object with everything it refers to. An object that is met twice is copied twice, so the object must
    /// not lead back to itself. Where a field is null, the copy keeps what its constructor put there.
    /// </summary>
    public static object? CloneProcedure(object? obj)
    {
        if (obj == null || IsPlain(obj))
            return obj;
        if (obj is Array array)
            return CloneArray(array);

        object copy = Activator.CreateInstance(obj.GetType(), nonPublic: true)!;
        foreach (FieldInfo field in FieldsOf(obj.GetType()))
        {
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
    /// An object's types and values as bytes, which are good for one thing: to be compared with others.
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
        if (IsPlain(obj))
        {
            writer.Write(Convert.ToString(obj, CultureInfo.InvariantCulture)!);
            return;
        }
        // An object met again is named by its number, which also ends circles.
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
        foreach (FieldInfo field in FieldsOf(obj.GetType()))
            Write(writer, field.GetValue(obj), written);
    }

    private static bool IsPlain(object obj) =>
        obj is string || obj.GetType() is { IsPrimitive: true } or { IsEnum: true };

    /// <summary>The fields of a type and of all that it derives from.</summary>
    private static IEnumerable<FieldInfo> FieldsOf(Type? type)
    {
        for (; type != null; type = type.BaseType)
        {
            foreach (FieldInfo field in type.GetFields(FIELDS))
                yield return field;
        }
    }
}
