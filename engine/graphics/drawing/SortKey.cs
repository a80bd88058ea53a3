namespace Engine;

/// <summary>
/// Combines everything that decides the order of drawing in one number. The queue comes first. Solid parts are then
/// sorted from near to far in a few steps, and within each step by shader, material, lighting and mesh, so that equal
/// parts follow each other. Transparent parts are sorted by their order, then from far to near, then by the time at
/// which they were added.
/// </summary>
internal static class SortKey
{
    public const int FIRST_TRANSPARENT_QUEUE = 3000;
    /// <summary>The number of steps into which the distances of solid parts are divided.</summary>
    public const int DISTANCE_STEPS = 1 << STEP_BITS;

    private const int QUEUE_BITS = 13, ORDER_BITS = 13, DISTANCE_BITS = 22, ADDED_BITS = 16;
    private const int STEP_BITS = 3, SHADER_BITS = 11, MATERIAL_BITS = 19, MESH_BITS = 18;
    /// <summary>The number of bits for the lighting, which are the lowest of the <see cref="MATERIAL_BITS"/>.</summary>
    private const int LIGHTING_BITS = 2;

    public static ulong CreateSolid(int queue, int distanceStep, int shader, int material, Lighting lighting, int mesh)
    {
        int materialAndLighting = material << LIGHTING_BITS | (int)lighting;
        // Each line appends a value to the end of the key.
        ulong key = ClampQueue(queue);
        key = key << STEP_BITS | GetLowBits(distanceStep, STEP_BITS);
        key = key << SHADER_BITS | GetLowBits(shader, SHADER_BITS);
        key = key << MATERIAL_BITS | GetLowBits(materialAndLighting, MATERIAL_BITS);
        key = key << MESH_BITS | GetLowBits(mesh, MESH_BITS);
        return key;
    }

    /// <param name="added">The number of parts that were added before this one.</param>
    public static ulong CreateTransparent(int queue, int order, float distance, int added)
    {
        const int HALF = 1 << ORDER_BITS - 1;
        int positiveOrder = Math.Clamp(order, -HALF, HALF - 1) + HALF;
        // The bit patterns of positive floats have the same order as the floats. Their sign bit is always 0.
        ulong distanceBits = BitConverter.SingleToUInt32Bits(Math.Max(distance, 0)) >> 31 - DISTANCE_BITS;
        ulong nearness = (1ul << DISTANCE_BITS) - 1 - distanceBits;

        ulong key = ClampQueue(queue);
        key = key << ORDER_BITS | GetLowBits(positiveOrder, ORDER_BITS);
        key = key << DISTANCE_BITS | nearness;
        key = key << ADDED_BITS | GetLowBits(added, ADDED_BITS);
        return key;
    }

    /// <summary>Returns the smallest key of a queue.</summary>
    public static ulong GetFirstKey(int queue) => ClampQueue(queue) << 64 - QUEUE_BITS;

    private static ulong ClampQueue(int queue) => (ulong)Math.Clamp(queue, 0, (1 << QUEUE_BITS) - 1);
    private static ulong GetLowBits(int value, int bits) => (uint)value & (1ul << bits) - 1;
}
