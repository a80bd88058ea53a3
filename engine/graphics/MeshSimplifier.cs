using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Removes triangles from a mesh where that is least visible. It replaces a corner of a triangle by a neighbouring
/// vertex (edge collapse). The vertices themselves don't change, so the result can use those of the original mesh. The
/// error is measured as the distance to the planes of all original triangles (quadric error metrics).
/// </summary>
internal sealed class MeshSimplifier
{
    /// <summary>How strongly the open edges of a surface and the borders between colours are preserved.</summary>
    private const double BORDER_WEIGHT = 4;
    /// <summary>
    /// Additional costs of moving a corner to a vertex with another colour, or with other bones. Both are factors for
    /// the squared distance.
    /// </summary>
    private const double COLOR_COST = 1, BONES_COST = 0.15;
    /// <summary>
    /// Another round starts if the last one left less than this share of the triangles. Otherwise the simplification
    /// ends.
    /// </summary>
    private const float CONTINUE_BELOW = 0.97f;
    /// <summary>A triangle's normal may turn by at most the angle with this cosine.</summary>
    private const float MIN_TURN_COSINE = 0.5f;

    private readonly Vector3[] mPositions;
    private readonly Color32[] mColors;
    private readonly BoneWeight[] mBones;
    /// <summary>
    /// For each vertex, its place: the index of the first vertex at the same position. Several vertices share a place
    /// where colours or normals differ.
    /// </summary>
    private readonly int[] mPlaces;
    private readonly Quadric[] mQuadrics;
    /// <summary>Three vertices for each triangle, and the submesh of each triangle.</summary>
    private readonly int[] mCorners, mSubmeshes;
    /// <summary>
    /// <see cref="mTrianglesAround"/> lists the triangles around each place, one place after another.
    /// <see cref="mFirstTriangleAround"/> has the index at which the list of each place starts.
    /// </summary>
    private readonly int[] mFirstTriangleAround, mTrianglesAround;
    /// <summary>For each place, true if a neighbour was removed in this round, so that the place has to wait.</summary>
    private readonly bool[] mMustWait;
    /// <summary>The edges along which a vertex can be moved in this round, and the cost of each.</summary>
    private readonly (int From, int To)[] mEdges;
    private readonly double[] mCosts;
    /// <summary>
    /// The result of <see cref="TryFindVertexMoves"/>: the vertices of the place that is merged, each with the vertex that
    /// replaces it.
    /// </summary>
    private readonly List<(int From, int To)> mMoves = [];
    private readonly HashSet<int> mNeighbours = [];
    /// <summary>
    /// For each place, the largest distance between the remaining surface and the places that were merged into this
    /// one.
    /// </summary>
    private readonly float[] mDeviations;
    private int mTriangleCount;

    /// <summary>Reads the mesh. All further work can be done on another thread.</summary>
    public MeshSimplifier(Mesh mesh)
    {
        (mPositions, mColors, mBones) = (mesh.Positions, mesh.Colors, mesh.BoneWeights);
        int count = mPositions.Length;
        mCorners = [.. Enumerable.Range(0, mesh.SubmeshCount).SelectMany(mesh.GetTriangles)];
        mSubmeshes = [.. Enumerable.Range(0, mesh.SubmeshCount)
            .SelectMany(s => Enumerable.Repeat(s, mesh.GetTriangles(s).Length / 3))];
        mTriangleCount = mSubmeshes.Length;
        mPlaces = new int[count];
        mFirstTriangleAround = new int[count + 1];
        mTrianglesAround = new int[mCorners.Length];
        mCosts = new double[mCorners.Length];
        mEdges = new (int, int)[mCorners.Length];
        mMustWait = new bool[count];
        mQuadrics = new Quadric[count];
        mDeviations = new float[count];
    }

    /// <summary>Collects data about the original surface. Call this before <see cref="Simplify"/>.</summary>
    public void Prepare()
    {
        // Vertices at the same position have the same place: the index of the first one.
        var places = new Dictionary<Vector3, int>(mPositions.Length);
        for (int i = 0; i < mPositions.Length; i++)
        {
            ref int place = ref CollectionsMarshal.GetValueRefOrAddDefault(places, mPositions[i], out bool isKnown);
            if (!isKnown)
                place = i;
            mPlaces[i] = place;
        }
        RemoveTrianglesWithoutArea();
        IndexTrianglesByPlace();
        for (int t = 0; t < mTriangleCount; t++)
            AddToQuadrics(t);
    }

    /// <summary>
    /// Removes triangles until the surface would deviate by more than this distance, in the mesh's space.
    /// </summary>
    public void Simplify(float maxDeviation)
    {
        int previousCount;
        do
        {
            previousCount = mTriangleCount;
            CollapseEdges(maxDeviation);
            RemoveTrianglesWithoutArea();
            IndexTrianglesByPlace();
        }
        while (mTriangleCount < previousCount * CONTINUE_BELOW);
    }

    /// <summary>Returns the remaining triangles of a submesh.</summary>
    public int[] GetTriangles(int submesh)
    {
        var corners = new List<int>();
        for (int t = 0; t < mTriangleCount; t++)
            if (mSubmeshes[t] == submesh)
                corners.AddRange(mCorners.AsSpan(t * 3, 3));
        return [.. corners];
    }

    /// <summary>
    /// Merges places into their neighbours, starting with the lowest cost. Places next to a removed one wait for the
    /// next round.
    /// </summary>
    private void CollapseEdges(float maxDeviation)
    {
        int edgeCount = CollectEdges(maxDeviation);
        Array.Sort(mCosts, mEdges, 0, edgeCount);
        Array.Clear(mMustWait);
        foreach ((int from, int to) in mEdges.AsSpan(0, edgeCount))
        {
            int place = mPlaces[from], target = mPlaces[to];
            // An earlier merge in this round has changed the shape around one of the places, so its costs are outdated.
            // MoveCorners marks these places.
            if (mMustWait[place] || mMustWait[target])
                continue;
            // If the places can be merged, this fills mMoves, which MoveCorners applies below.
            bool canMerge = TryFindVertexMoves(place, target);
            if (!canMerge)
                continue;
            float deviation = mDeviations[place] + GetDeviation(place, target);
            if (deviation > maxDeviation)
                continue;

            mDeviations[target] = Math.Max(mDeviations[target], deviation);
            MoveCorners(place);
            mQuadrics[target].Add(mQuadrics[place]);
        }
    }

    /// <summary>
    /// Writes all edges with a low cost into <see cref="mEdges"/>, each in its cheaper direction, and the costs into
    /// <see cref="mCosts"/>. Returns the number of edges.
    /// </summary>
    private int CollectEdges(float maxDeviation)
    {
        double maxCost = (double)maxDeviation * maxDeviation;
        int count = 0;
        for (int i = 0; i < mTriangleCount * 3; i++)
        {
            int nextCorner = i % 3 == 2 ? i - 2 : i + 1;
            int a = mCorners[i], b = mCorners[nextCorner];
            double costFromA = GetCollapseCost(a, b), costFromB = GetCollapseCost(b, a);
            if (Math.Min(costFromA, costFromB) > maxCost)
                continue;
            bool startsAtA = costFromA <= costFromB;
            mCosts[count] = startsAtA ? costFromA : costFromB;
            mEdges[count] = startsAtA ? (a, b) : (b, a);
            count++;
        }
        return count;
    }

    /// <summary>
    /// Replaces the vertices of a place as <see cref="mMoves"/> says. All places around it must then wait for the next
    /// round.
    /// </summary>
    private void MoveCorners(int place)
    {
        foreach (int t in GetTrianglesAround(place))
            for (int i = t * 3; i < t * 3 + 3; i++)
            {
                // The shape has changed around all of these places, so they wait for the next round.
                int cornerPlace = mPlaces[mCorners[i]];
                mMustWait[cornerPlace] = true;
                if (cornerPlace == place)
                    mCorners[i] = FindMoveTarget(mCorners[i]);
            }
    }

    /// <summary>
    /// Returns the cost of moving a corner to another vertex: the squared distance by which the surface deviates, and
    /// additional costs for changes of colour and bones.
    /// </summary>
    private double GetCollapseCost(int from, int to)
    {
        // A change of colour or bones is more visible if the corner moves farther.
        Vector3 newPosition = mPositions[to];
        double costFactor = 0, distanceSquared = Vector3.DistanceSquared(mPositions[from], newPosition);
        if (mColors.Length > 0)
        {
            Color32 a = mColors[from], b = mColors[to];
            costFactor += COLOR_COST * (Math.Abs(a.R - b.R) + Math.Abs(a.G - b.G) + Math.Abs(a.B - b.B)) / 255;
        }
        if (mBones.Length > 0 && mBones[from] != mBones[to])
            costFactor += BONES_COST * (1 - GetSharedWeight(mBones[from], mBones[to]));
        double shapeError = mQuadrics[mPlaces[from]].GetError(newPosition);
        return costFactor * distanceSquared + shapeError;
    }

    /// <summary>Returns how much two vertices are moved by the same bones, from 0 to 1.</summary>
    private static float GetSharedWeight(in BoneWeight a, in BoneWeight b)
    {
        return GetShared(a.Bone0, a.Weight0, b) + GetShared(a.Bone1, a.Weight1, b)
            + GetShared(a.Bone2, a.Weight2, b) + GetShared(a.Bone3, a.Weight3, b);

        static float GetShared(int bone, float weight, in BoneWeight other)
        {
            float otherWeight = (other.Bone0 == bone ? other.Weight0 : 0) + (other.Bone1 == bone ? other.Weight1 : 0)
                + (other.Bone2 == bone ? other.Weight2 : 0) + (other.Bone3 == bone ? other.Weight3 : 0);
            return Math.Min(weight, otherWeight);
        }
    }

    /// <summary>
    /// Finds out how a place can be merged into a neighbour, and writes the moves of its vertices into
    /// <see cref="mMoves"/>. Returns false if the places can't be merged. Each vertex at the place needs exactly one
    /// vertex at the neighbour that replaces it, so that colours continue. No triangle may turn too far or cover another
    /// one, and no thin part may disappear.
    /// </summary>
    private bool TryFindVertexMoves(int place, int target)
    {
        if (WouldBreakThinPart(place, target))
            return false;
        bool hasReplacements = TryMatchVertices(place, target);
        return hasReplacements && CanMoveTriangles(place, target);
    }

    /// <summary>
    /// Fills <see cref="mMoves"/>. Triangles between both places disappear, and their vertices show which vertex
    /// replaces which. Returns false if a vertex would need two different replacements.
    /// </summary>
    private bool TryMatchVertices(int place, int target)
    {
        // A triangle between both places disappears. Its vertex at the target then replaces its vertex at the place.
        mMoves.Clear();
        foreach (int t in GetTrianglesAround(place))
        {
            int from = FindVertexAt(t, place), to = FindVertexAt(t, target);
            if (to < 0)
                continue;
            int knownTarget = FindMoveTarget(from);
            bool needsTwoReplacements = knownTarget >= 0 && knownTarget != to;
            if (needsTwoReplacements)
                return false;
            if (knownTarget < 0)
                mMoves.Add((from, to));
        }
        return true;
    }

    /// <summary>
    /// True if the triangles that remain can follow a place when it moves to another one: their vertices have
    /// replacements, and no triangle turns too far or covers another one.
    /// </summary>
    private bool CanMoveTriangles(int place, int target)
    {
        foreach (int t in GetTrianglesAround(place))
        {
            bool disappears = FindVertexAt(t, target) >= 0;
            if (disappears)
                continue;
            // The triangle's vertex at the old place needs a replacement at the new one.
            bool hasReplacement = FindMoveTarget(FindVertexAt(t, place)) >= 0;
            if (!hasReplacement || WouldCoverAnother(t, place, target))
                return false;
            Vector3 before = GetNormal(t), after = GetNormalAfterMove(t, place, mPositions[target]);
            if (Vector3.Dot(before, after) < MIN_TURN_COSINE * before.Length() * after.Length())
                return false;
        }
        return true;
    }

    /// <summary>
    /// True if merging two places would remove a thin part, such as a rod. Whatever the rod holds would then float in
    /// the air. This is the case if a third place is connected with both places, but no triangle connects all three.
    /// </summary>
    private bool WouldBreakThinPart(int place, int target)
    {
        mNeighbours.Clear();
        int connectingTriangles = 0;
        foreach (int t in GetTrianglesAround(place))
        {
            if (FindVertexAt(t, target) >= 0)
                connectingTriangles++;
            for (int i = t * 3; i < t * 3 + 3; i++)
                mNeighbours.Add(mPlaces[mCorners[i]]);
        }
        mNeighbours.Remove(place);
        mNeighbours.Remove(target);

        int sharedNeighbours = 0;
        foreach (int t in GetTrianglesAround(target))
            for (int i = t * 3; i < t * 3 + 3; i++)
            {
                // Remove each neighbour that is found, so that it counts only once.
                bool isShared = mNeighbours.Remove(mPlaces[mCorners[i]]);
                if (isShared)
                    sharedNeighbours++;
            }
        // Each triangle between both places has one corner that is a neighbour of both. If there are more shared
        // neighbours, the edges to them go around a thin part, such as a rod, that would disappear.
        return sharedNeighbours > connectingTriangles;
    }

    /// <summary>True if a triangle would cover another one after one of its places has moved.</summary>
    private bool WouldCoverAnother(int triangle, int place, int target)
    {
        // One corner of the triangle moves from "place" to "target". The triangle then covers another one if that also
        // has a corner at the target, and shares the two corners that don't move.
        foreach (int t in GetTrianglesAround(target))
        {
            int sharedCorners = 0;
            for (int i = triangle * 3; i < triangle * 3 + 3; i++)
            {
                int cornerPlace = mPlaces[mCorners[i]];
                if (cornerPlace != place && FindVertexAt(t, cornerPlace) >= 0)
                    sharedCorners++;
            }
            if (sharedCorners == 2)
                return true;
        }
        return false;
    }

    /// <summary>
    /// Returns how far a place would be from the surface after it was merged into its neighbour. The cost alone isn't
    /// enough for this, because it is an average, in which the small end of a long rod hardly counts.
    /// </summary>
    private float GetDeviation(int place, int target)
    {
        // Find the distance from the old position of the place to the nearest triangle of the new surface. Triangles that
        // have a corner at each of the two places disappear.
        Vector3 from = mPositions[place], to = mPositions[target];
        float nearest = Vector3.DistanceSquared(from, to);
        foreach (int t in GetTrianglesAround(place))
        {
            if (FindVertexAt(t, target) >= 0)
                continue;
            // Find the corner that moves (0, 1 or 2). The triangle then consists of its new position and the other two
            // corners.
            int firstCorner = t * 3, moved = 0;
            while (mPlaces[mCorners[firstCorner + moved]] != place)
                moved++;
            Vector3 b = mPositions[mCorners[firstCorner + (moved + 1) % 3]];
            Vector3 c = mPositions[mCorners[firstCorner + (moved + 2) % 3]];
            nearest = Math.Min(nearest, GetDistanceSquared(from, to, b, c));
        }
        return MathF.Sqrt(nearest);
    }

    /// <summary>Returns the squared distance from a point to a triangle.</summary>
    private static float GetDistanceSquared(Vector3 point, Vector3 a, Vector3 b, Vector3 c)
    {
        Vector3 normal = Vector3.Cross(b - a, c - a);
        if (IsInside(a, b) && IsInside(b, c) && IsInside(c, a))
        {
            float height = Vector3.Dot(point - a, normal);
            return height * height / normal.LengthSquared();
        }
        return Math.Min(GetEdgeDistanceSquared(a, b), Math.Min(GetEdgeDistanceSquared(b, c), GetEdgeDistanceSquared(c, a)));

        // True if the point is on the inner side of an edge.
        bool IsInside(Vector3 from, Vector3 to) => Vector3.Dot(Vector3.Cross(to - from, point - from), normal) > 0;

        // Returns the squared distance from the point to an edge.
        float GetEdgeDistanceSquared(Vector3 from, Vector3 to)
        {
            Vector3 edge = to - from;
            float along = Math.Clamp(Vector3.Dot(point - from, edge) / Math.Max(edge.LengthSquared(), float.Epsilon), 0, 1);
            return Vector3.DistanceSquared(point, from + edge * along);
        }
    }

    /// <summary>Returns the vertex that replaces another one; -1 if <see cref="mMoves"/> has none.</summary>
    private int FindMoveTarget(int vertex)
    {
        foreach ((int from, int to) in mMoves)
            if (from == vertex)
                return to;
        return -1;
    }

    /// <summary>Returns the vertex of a triangle that lies at a place; -1 if there is none.</summary>
    private int FindVertexAt(int triangle, int place)
    {
        for (int i = triangle * 3; i < triangle * 3 + 3; i++)
            if (mPlaces[mCorners[i]] == place)
                return mCorners[i];
        return -1;
    }

    /// <summary>Returns the normal of a triangle. Its length is twice the triangle's area.</summary>
    private Vector3 GetNormal(int triangle) => GetNormalAfterMove(triangle, movedPlace: -1, newPosition: default);

    /// <summary>Returns the normal that a triangle would have after one of its places has moved.</summary>
    /// <param name="movedPlace">The place that moves; -1 for none.</param>
    private Vector3 GetNormalAfterMove(int triangle, int movedPlace, Vector3 newPosition)
    {
        Vector3 a = GetPosition(triangle * 3), b = GetPosition(triangle * 3 + 1), c = GetPosition(triangle * 3 + 2);
        return Vector3.Cross(b - a, c - a);

        Vector3 GetPosition(int corner) =>
            mPlaces[mCorners[corner]] == movedPlace ? newPosition : mPositions[mCorners[corner]];
    }

    /// <summary>Removes triangles that have no area, because two of their corners are at the same place.</summary>
    private void RemoveTrianglesWithoutArea()
    {
        int kept = 0;
        for (int t = 0; t < mTriangleCount; t++)
        {
            (int a, int b, int c) = (mCorners[t * 3], mCorners[t * 3 + 1], mCorners[t * 3 + 2]);
            if (mPlaces[a] == mPlaces[b] || mPlaces[b] == mPlaces[c] || mPlaces[c] == mPlaces[a])
                continue;
            (mCorners[kept * 3], mCorners[kept * 3 + 1], mCorners[kept * 3 + 2]) = (a, b, c);
            mSubmeshes[kept] = mSubmeshes[t];
            kept++;
        }
        mTriangleCount = kept;
    }

    private ReadOnlySpan<int> GetTrianglesAround(int place) =>
        mTrianglesAround.AsSpan(mFirstTriangleAround[place]..mFirstTriangleAround[place + 1]);

    /// <summary>
    /// Lists the current triangles around each place in <see cref="mTrianglesAround"/>, where
    /// <see cref="GetTrianglesAround"/> finds them.
    /// </summary>
    private void IndexTrianglesByPlace()
    {
        // Count the triangles around each place. The sum of the counts up to a place is the end of its list.
        Array.Clear(mFirstTriangleAround);
        foreach (int corner in mCorners.AsSpan(0, mTriangleCount * 3))
            mFirstTriangleAround[mPlaces[corner]]++;
        for (int i = 1; i < mFirstTriangleAround.Length; i++)
            mFirstTriangleAround[i] += mFirstTriangleAround[i - 1];

        // Fill the list of each place from its end. The index then counts down to the start of the list.
        for (int i = mTriangleCount * 3 - 1; i >= 0; i--)
        {
            ref int index = ref mFirstTriangleAround[mPlaces[mCorners[i]]];
            index--;
            mTrianglesAround[index] = i / 3;
        }
    }

    /// <summary>
    /// Adds the plane of a triangle to the quadrics of its corners. At each border, also adds a plane at a right angle
    /// to the triangle, so that the border stays where it is.
    /// </summary>
    private void AddToQuadrics(int triangle)
    {
        Vector3 normal = GetNormal(triangle);
        float area = normal.Length();
        if (area == 0)
            return;
        normal /= area;
        for (int i = 0; i < 3; i++)
        {
            // The error is an average over the area of all triangles, so the area is the weight of the triangle's plane.
            int from = mCorners[triangle * 3 + i], to = mCorners[triangle * 3 + (i + 1) % 3];
            Vector3 position = mPositions[from], edge = mPositions[to] - position;
            mQuadrics[mPlaces[from]].AddPlane(normal, position, area, countedWeight: area);
            if (!IsBorder(triangle, from, to))
                continue;
            // Add a plane through the border, at a right angle to the triangle. It keeps the border where it is. It has no
            // area of its own, so it increases the error, but doesn't count in the average.
            Vector3 side = Vector3.Normalize(Vector3.Cross(edge, normal));
            double borderWeight = edge.LengthSquared() * BORDER_WEIGHT;
            mQuadrics[mPlaces[from]].AddPlane(side, position, borderWeight, countedWeight: 0);
            mQuadrics[mPlaces[to]].AddPlane(side, position, borderWeight, countedWeight: 0);
        }
    }

    /// <summary>True if the surface ends at this edge, or changes its colour or submesh there.</summary>
    private bool IsBorder(int triangle, int from, int to)
    {
        foreach (int other in GetTrianglesAround(mPlaces[from]))
        {
            if (other == triangle)
                continue;
            int otherTo = FindVertexAt(other, mPlaces[to]);
            if (otherTo < 0)
                continue;
            // This triangle has the same edge, but may use other vertices for it.
            int otherFrom = FindVertexAt(other, mPlaces[from]);
            bool changesColor = mColors.Length > 0
                && (mColors[otherFrom] != mColors[from] || mColors[otherTo] != mColors[to]);
            return changesColor || mSubmeshes[other] != mSubmeshes[triangle];
        }
        return true;
    }

    /// <summary>A sum of planes, which gives the average squared distance from any point to these planes.</summary>
    private struct Quadric
    {
        private double mXX, mXY, mXZ, mYY, mYZ, mZZ, mX, mY, mZ, mRest, mWeight;

        /// <param name="point">Any point on the plane.</param>
        /// <param name="countedWeight">
        /// The weight that the plane has in the divisor of the average. It is 0 for planes that should only increase
        /// the error.
        /// </param>
        public void AddPlane(Vector3 normal, Vector3 point, double weight, double countedWeight)
        {
            // A point (px, py, pz) has the distance x * px + y * py + z * pz + d from the plane. The sums contain the factors
            // of the square of this distance.
            double x = normal.X, y = normal.Y, z = normal.Z, d = -(x * point.X + y * point.Y + z * point.Z);
            mXX += weight * x * x;
            mXY += weight * x * y;
            mXZ += weight * x * z;
            mYY += weight * y * y;
            mYZ += weight * y * z;
            mZZ += weight * z * z;
            mX += weight * x * d;
            mY += weight * y * d;
            mZ += weight * z * d;
            mRest += weight * d * d;
            // The average error is the sum above divided by this weight. Planes at borders only increase the sum.
            mWeight += countedWeight;
        }

        public void Add(in Quadric other)
        {
            mXX += other.mXX;
            mXY += other.mXY;
            mXZ += other.mXZ;
            mYY += other.mYY;
            mYZ += other.mYZ;
            mZZ += other.mZZ;
            mX += other.mX;
            mY += other.mY;
            mZ += other.mZ;
            mRest += other.mRest;
            mWeight += other.mWeight;
        }

        /// <summary>Returns the average squared distance from a point to the planes.</summary>
        public readonly double GetError(Vector3 p)
        {
            double x = p.X, y = p.Y, z = p.Z;
            double sum = x * (mXX * x + 2 * (mXY * y + mXZ * z + mX)) + y * (mYY * y + 2 * (mYZ * z + mY))
                + z * (mZZ * z + 2 * mZ) + mRest;
            return mWeight > 0 ? Math.Abs(sum) / mWeight : 0;
        }
    }
}
