namespace Engine;

/// <summary>What looks for things in a <see cref="BoundsTree"/>.</summary>
internal interface IBoundsVisitor
{
    /// <summary>Boxes farther away than this aren't of interest (any more). Never infinity.</summary>
    float Limit { get; }
    /// <summary>
    /// At most the distance of anything that lies in the box; infinity for a box that doesn't matter.
    /// </summary>
    float DistanceTo(in Bounds box);
    void Visit(int item);
}

/// <summary>
/// Boxes that stay where they are, numbered as they were given, sorted so that a search touches few of them.
/// </summary>
internal sealed class BoundsTree
{
    private const int LEAF_SIZE = 4;
    private const int DEEPEST = 64;

    private readonly int mLeafSize;
    private readonly Bounds[] mBoxes;
    private readonly int[] mItems;
    private readonly float[] mKeys;
    private readonly List<Node> mNodes = [];

    public BoundsTree(Bounds[] boxes, int leafSize = LEAF_SIZE)
    {
        (mBoxes, mLeafSize) = (boxes, leafSize);
        mItems = new int[boxes.Length];
        mKeys = new float[boxes.Length];
        for (int i = 0; i < boxes.Length; i++)
            mItems[i] = i;
        if (boxes.Length > 0)
            Build(0, boxes.Length);
    }

    /// <summary>The numbers of all boxes: what lies side by side also follows one another.</summary>
    public ReadOnlySpan<int> Items => mItems;
    /// <summary>Runs of <see cref="Items"/>, and the box around each.</summary>
    public IEnumerable<(int First, int Count, Bounds Box)> Leaves =>
        mNodes.Where(node => node.Count > 0).Select(leaf => (leaf.Next, leaf.Count, leaf.Box));

    /// <summary>Nearer boxes come first, so that a search that lowers its limit soon ends.</summary>
    public void Visit<T>(ref T visitor) where T : struct, IBoundsVisitor
    {
        if (mNodes.Count == 0)
            return;
        Span<(int Node, float Distance)> waiting = stackalloc (int, float)[DEEPEST];
        waiting[0] = (0, visitor.DistanceTo(mNodes[0].Box));
        for (int count = 1; count > 0;)
        {
            (int index, float distance) = waiting[--count];
            if (!(distance <= visitor.Limit))
                continue;
            Node node = mNodes[index];
            if (node.Count > 0)
            {
                VisitLeaf(node, ref visitor);
                continue;
            }
            float near = visitor.DistanceTo(mNodes[index + 1].Box);
            float far = visitor.DistanceTo(mNodes[node.Next].Box);
            bool inOrder = near <= far;
            waiting[count++] = inOrder ? (node.Next, far) : (index + 1, near);
            waiting[count++] = inOrder ? (index + 1, near) : (node.Next, far);
        }
    }

    private void VisitLeaf<T>(in Node node, ref T visitor) where T : struct, IBoundsVisitor
    {
        for (int i = node.Next; i < node.Next + node.Count; i++)
            if (visitor.DistanceTo(mBoxes[mItems[i]]) <= visitor.Limit)
                visitor.Visit(mItems[i]);
    }

    private void Build(int first, int count)
    {
        Bounds box = mBoxes[mItems[first]];
        for (int i = first + 1; i < first + count; i++)
            box = box.Union(mBoxes[mItems[i]]);
        int index = mNodes.Count;
        mNodes.Add(new(box, first, count));
        if (count <= mLeafSize)
            return;

        Vector3 size = box.Extents;
        int axis = size.X >= size.Y && size.X >= size.Z ? 0 : size.Z >= size.Y ? 2 : 1;
        for (int i = first; i < first + count; i++)
            mKeys[i] = mBoxes[mItems[i]].Center[axis];
        Array.Sort(mKeys, mItems, first, count);
        int half = count / 2;
        Build(first, half);
        mNodes[index] = new(box, mNodes.Count, 0);
        Build(first + half, count - half);
    }

    /// <param name="Next">A leaf's first item; otherwise the second child, for the first one follows at once.</param>
    /// <param name="Count">0 for all but leaves.</param>
    private readonly record struct Node(Bounds Box, int Next, int Count);
}
