namespace Engine;

/// <summary>
/// The order of drawing in one number. The queue comes first. Solid things follow from near to far, in few steps, and within
/// each by shader, material, what light may fall on them, and mesh, so that alike ones meet; see-through ones by their
/// order, then from far to near, then as they were added.
/// </summary>
internal static class SortKey
{
    public const int FIRST_TRANSPARENT = 3000;
    /// <summary>Steps from near to far.</summary>
    public const int RINGS = 1 << RING_BITS;

    private const int QUEUE_BITS = 13, ORDER_BITS = 13, DISTANCE_BITS = 22, ADDED_BITS = 16;
    private const int RING_BITS = 3, SHADER_BITS = 11, MATERIAL_BITS = 19, MESH_BITS = 18;
    /// <summary>Some of the material's.</summary>
    private const int LIGHTING_BITS = 2;

    public static ulong Solid(int queue, int ring, int shader, int material, Lighting lighting, int mesh) =>
        ((Queue(queue) << RING_BITS | Low(ring, RING_BITS)) << SHADER_BITS | Low(shader, SHADER_BITS))
            << MATERIAL_BITS + MESH_BITS
        | Low(material << LIGHTING_BITS | (int)lighting, MATERIAL_BITS) << MESH_BITS | Low(mesh, MESH_BITS);

    public static ulong Transparent(int queue, int order, float distance, int added)
    {
        const int HALF = 1 << ORDER_BITS - 1;
        // The bits of positive floats sort as the floats do; the sign's bit falls off.
        ulong far = BitConverter.SingleToUInt32Bits(Math.Max(distance, 0)) >> 31 - DISTANCE_BITS;
        ulong near = (1ul << DISTANCE_BITS) - 1 - far;
        ulong place = Queue(queue) << ORDER_BITS | Low(Math.Clamp(order, -HALF, HALF - 1) + HALF, ORDER_BITS);
        return (place << DISTANCE_BITS | near) << ADDED_BITS | Low(added, ADDED_BITS);
    }

    /// <summary>The smallest key of a queue.</summary>
    public static ulong First(int queue) => Queue(queue) << 64 - QUEUE_BITS;

    private static ulong Queue(int queue) => (ulong)Math.Clamp(queue, 0, (1 << QUEUE_BITS) - 1);
    private static ulong Low(int value, int bits) => (uint)value & (1ul << bits) - 1;
}
