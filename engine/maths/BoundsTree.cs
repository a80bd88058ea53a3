namespace Engine;

/// <summary>A search in a <see cref="BoundsTree"/>.</summary>
internal interface IBoundsVisitor
{
    /// <summary>
    /// The distance up to which boxes are visited. The search may lower this limit when it finds something. The limit
    /// must not be infinity.
    /// </summary>
    float Limit { get; }
    /// <summary>Returns the smallest distance that anything inside the box can have; infinity to skip the box.</summary>
    float DistanceTo(in Bounds box);
    void Visit(int item);
}

/// <summary>
/// A tree of boxes that don't move, so that a search has to check only a few of them. Boxes are identified by their
/// index in the original list.
/// </summary>
internal sealed class BoundsTree
{
    private const int LEAF_SIZE = 4;
    private const int MAX_DEPTH = 64;

    private readonly int mLeafSize;
    private readonly Bounds[] mBoxes;
    private readonly int[] mItems;
    /// <summary>The positions by which <see cref="Build"/> sorts the items.</summary>
    private readonly float[] mKeys;
    private readonly List<Node> mNodes = [];

    public BoundsTree(Bounds[] boxes, int leafSize = LEAF_SIZE)
    {
        mBoxes = boxes;
        mLeafSize = leafSize;
        mItems = new int[boxes.Length];
        mKeys = new float[boxes.Length];
        for (int i = 0; i < boxes.Length; i++)
            mItems[i] = i;
        if (boxes.Length > 0)
            Build(0, boxes.Length);
    }

    /// <summary>The indices of all boxes, sorted so that neighbouring boxes follow each other.</summary>
    public ReadOnlySpan<int> Items => mItems;
    /// <summary>Ranges of <see cref="Items"/>, and the box around each range.</summary>
    public IEnumerable<(int First, int Count, Bounds Box)> Leaves =>
        mNodes.Where(node => node.Count > 0).Select(leaf => (leaf.FirstItemOrChild, leaf.Count, leaf.Box));

    /// <summary>Runs a search. Near boxes are visited first, so that a search that lowers its limit ends soon.</summary>
    public void Visit<T>(ref T visitor) where T : struct, IBoundsVisitor
    {
        if (mNodes.Count == 0)
            return;
        // The nodes that must still be visited. The last one is visited next.
        Span<(int Node, float Distance)> waiting = stackalloc (int, float)[MAX_DEPTH];
        waiting[0] = (0, visitor.DistanceTo(mNodes[0].Box));
        int count = 1;
        while (count > 0)
        {
            count--;
            (int index, float distance) = waiting[count];
            bool isInReach = distance <= visitor.Limit;
            if (!isInReach)
                continue;
            Node node = mNodes[index];
            bool isLeaf = node.Count > 0;
            if (isLeaf)
            {
                VisitLeaf(node, ref visitor);
                continue;
            }
            int firstChild = index + 1, secondChild = node.FirstItemOrChild;
            float firstDistance = visitor.DistanceTo(mNodes[firstChild].Box);
            float secondDistance = visitor.DistanceTo(mNodes[secondChild].Box);
            // Visit the nearer child first.
            if (firstDistance <= secondDistance)
            {
                waiting[count] = (secondChild, secondDistance);
                waiting[count + 1] = (firstChild, firstDistance);
            }
            else
            {
                waiting[count] = (firstChild, firstDistance);
                waiting[count + 1] = (secondChild, secondDistance);
            }
            count += 2;
        }
    }

    private void VisitLeaf<T>(in Node node, ref T visitor) where T : struct, IBoundsVisitor
    {
        for (int i = node.FirstItemOrChild; i < node.FirstItemOrChild + node.Count; i++)
            if (visitor.DistanceTo(mBoxes[mItems[i]]) <= visitor.Limit)
                visitor.Visit(mItems[i]);
    }

    /// <summary>
    /// Adds a node for a range of the items, and nodes for each half of the range if there are too many for a leaf.
    /// </summary>
    private void Build(int first, int count)
    {
        Bounds box = mBoxes[mItems[first]];
        for (int i = first + 1; i < first + count; i++)
            box = box.Union(mBoxes[mItems[i]]);
        int index = mNodes.Count;
        mNodes.Add(new(box, first, count));
        if (count <= mLeafSize)
            return;

        int axis = GetLongestAxis(box.Extents);
        for (int i = first; i < first + count; i++)
            mKeys[i] = mBoxes[mItems[i]].Center[axis];
        Array.Sort(mKeys, mItems, first, count);
        int half = count / 2;
        Build(first, half);
        // This isn't a leaf after all. Its second child comes next.
        mNodes[index] = new(box, FirstItemOrChild: mNodes.Count, Count: 0);
        Build(first + half, count - half);
    }

    private static int GetLongestAxis(Vector3 size)
    {
        if (size.X >= size.Y && size.X >= size.Z)
            return 0;
        return size.Z >= size.Y ? 2 : 1;
    }

    /// <param name="FirstItemOrChild">
    /// For a leaf, the position of its first item. For other nodes, the index of the second child; the first child
    /// directly follows its parent.
    /// </param>
    /// <param name="Count">The number of items in a leaf; 0 for other nodes.</param>
    private readonly record struct Node(Bounds Box, int FirstItemOrChild, int Count);
}
