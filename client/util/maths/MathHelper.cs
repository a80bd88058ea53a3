using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>
/// Compares numbers and vectors with a tolerance, and converts vectors and colours from and to the arrays in tables.
/// </summary>
public static partial class MathHelper
{
    private const float EPSILON = 0.0001f;

    /// <summary>
    /// True if two numbers differ by less than epsilon. With an epsilon of 0, the result is always false.
    /// </summary>
    public static bool FloatEqual(float val1, float val2, float epsilon = EPSILON) => MathF.Abs(val1 - val2) < epsilon;

    public static bool Vector2Equal(Vector2 vec1, Vector2 vec2, float epsilon = EPSILON) =>
        FloatEqual(vec1.X, vec2.X, epsilon) && FloatEqual(vec1.Y, vec2.Y, epsilon);

    public static bool Vector3Equal(Vector3 vec1, Vector3 vec2, float epsilon = EPSILON) =>
        FloatEqual(vec1.X, vec2.X, epsilon) && FloatEqual(vec1.Y, vec2.Y, epsilon) &&
        FloatEqual(vec1.Z, vec2.Z, epsilon);

    /// <summary>Compares two positions without their heights.</summary>
    public static bool Vector3EqualNoY(Vector3 vec1, Vector3 vec2, float epsilon = EPSILON) =>
        FloatEqual(vec1.X, vec2.X, epsilon) && FloatEqual(vec1.Z, vec2.Z, epsilon);

    public static bool Vector4Equal(Vector4 vec1, Vector4 vec2, float epsilon = EPSILON) =>
        FloatEqual(vec1.X, vec2.X, epsilon) && FloatEqual(vec1.Y, vec2.Y, epsilon) &&
        FloatEqual(vec1.Z, vec2.Z, epsilon) && FloatEqual(vec1.W, vec2.W, epsilon);

    /// <summary>
    /// Compares the four numbers. A quaternion and its negation are therefore different, although they mean the same
    /// rotation.
    /// </summary>
    [Given] public static bool QuaternionEqual(Quaternion q1, Quaternion q2, float epsilon = EPSILON) =>
        Vector4Equal(new(q1.X, q1.Y, q1.Z, q1.W), new(q2.X, q2.Y, q2.Z, q2.W), epsilon);

    [Given]
    public static bool Vector3ArrayEqual(Vector3[]? vecs1, Vector3[]? vecs2, float epsilon = EPSILON)
    {
        if (vecs1 == null || vecs2 == null)
            return vecs1 == vecs2;
        if (vecs1.Length != vecs2.Length)
            return false;
        for (int i = 0; i < vecs1.Length; i++)
        {
            if (!Vector3Equal(vecs1[i], vecs2[i], epsilon))
                return false;
        }
        return true;
    }

    [Given]
    public static bool FloatArrayEqual(float[]? vals1, float[]? vals2, float epsilon = EPSILON)
    {
        if (vals1 == null || vals2 == null)
            return vals1 == vals2;
        if (vals1.Length != vals2.Length)
            return false;
        for (int i = 0; i < vals1.Length; i++)
        {
            if (!FloatEqual(vals1[i], vals2[i], epsilon))
                return false;
        }
        return true;
    }

    public static Vector2 Vector2(Vector3 vec3) => new(vec3.X, vec3.Y);

    /// <summary>
    /// Converts an array of two numbers. For any other array, an error is logged and the result is zero.
    /// </summary>
    public static Vector2 Vector2(float[]? floatArray)
    {
        if (floatArray is [var x, var y])
            return new(x, y);
        LogHelper.Error("传入的float[]无法转为Vector2.");
        return default;
    }

    /// <summary>Converts an array of three numbers. The result is zero for any other array.</summary>
    public static Vector3 ToVector3(float[]? floatArray) =>
        floatArray is [var x, var y, var z] ? new(x, y, z) : default;

    [Given] public static Vector4 ToVector4(Vector2 vec2) => new(vec2, 0, 0);

    [Given] public static float[] Float2Array(Vector2 vector2) => [vector2.X, vector2.Y];

    public static float[] Float3Array(Vector3 vector3) => [vector3.X, vector3.Y, vector3.Z];

    /// <summary>
    /// Converts an array of red, green, blue and alpha from 0 to 255. Only the lowest 8 bits of each number are used.
    /// The result is white if there are fewer than four numbers.
    /// </summary>
    public static Color Color(int[]? intArray) => intArray is [var r, var g, var b, var a, ..]
        ? new Color32((byte)r, (byte)g, (byte)b, (byte)a)
        : Engine.Color.White;

    /// <summary>Returns red, green, blue and alpha as numbers from 0 to 255, rounded down.</summary>
    [Given] public static int[] Int4Array(Color color) =>
        [ToByteRange(color.R), ToByteRange(color.G), ToByteRange(color.B), ToByteRange(color.A)];

    private static int ToByteRange(float channel) => (int)MathF.Floor(channel * 255);

    public static Color Alpha(Color col, float alpha) => col with { A = alpha };

    /// <summary>
    /// Packs a colour into one number for the shaders that draw the texts above entities. The last factor isn't exactly
    /// 1/255³, but the shaders use the same factor when they unpack the colour.
    /// </summary>
    public static float PackColorToFloat(float r, float g, float b, float a) =>
        r + g * (1 / 255f) + b * (1 / 65025f) + a * (1 / 160581375f);

    public static float PackColorToFloat(Color col) => PackColorToFloat(col.R, col.G, col.B, col.A);
}
