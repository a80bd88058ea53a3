using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Takes triangles out of a mesh where that is seen least, by drawing corners together into neighbouring ones. No vertex
/// moves and none is new, so what is left still shares them with the whole mesh. How far a surface strays is told by the
/// planes of all triangles that were there ("quadrics").
/// </summary>
internal sealed class MeshThinner
{
    /// <summary>How much the ends of open sheets and of coloured fields hold on to their line.</summary>
    private const double EDGE_WEIGHT = 4;
    /// <summary>What it costs, beside the way, that a corner gets another colour, or other bones.</summary>
    private const double COLOR_COST = 1, BONES_COST = 0.15;
    /// <summary>Another round begins as long as less than this share was left by the last one.</summary>
    private const float WORTH_IT = 0.97f;
    /// <summary>A triangle may turn by as much as this cosine says.</summary>
    private const float MOST_TURN = 0.5f;

    private readonly Vector3[] mPositions;
    private readonly Color32[] mColors;
    private readonly BoneWeight[] mBones;
    /// <summary>For each vertex, the first one at the same place: there, colours or directions meet.</summary>
    private readonly int[] mPlaceOf;
    private readonly Quadric[] mQuadrics;
    /// <summary>Three vertices for each triangle, and the submesh that it belongs to.</summary>
    private readonly int[] mCorners, mSubmeshOf;
    /// <summary>The triangles around each place, one place after the other.</summary>
    private readonly int[] mFirstAround, mAround;
    private readonly bool[] mIsTouched;
    private readonly double[] mCosts;
    private readonly (int From, int To)[] mEdges;
    private readonly List<(int From, int To)> mMoves = [];
    private readonly HashSet<int> mBeside = [];
    /// <summary>How far from what is left each place had something that went.</summary>
    private readonly float[] mStrays;
    private int mTriangles;

    /// <summary>Remembers what the mesh is like now; other threads can do the rest.</summary>
    public MeshThinner(Mesh mesh)
    {
        (mPositions, mColors, mBones) = (mesh.Positions, mesh.Colors, mesh.BoneWeights);
        int count = mPositions.Length;
        mCorners = [.. Enumerable.Range(0, mesh.SubmeshCount).SelectMany(mesh.GetTriangles)];
        mSubmeshOf = [.. Enumerable.Range(0, mesh.SubmeshCount)
            .SelectMany(s => Enumerable.Repeat(s, mesh.GetTriangles(s).Length / 3))];
        mTriangles = mSubmeshOf.Length;
        mPlaceOf = new int[count];
        mFirstAround = new int[count + 1];
        mAround = new int[mCorners.Length];
        mCosts = new double[mCorners.Length];
        mEdges = new (int, int)[mCorners.Length];
        mIsTouched = new bool[count];
        mQuadrics = new Quadric[count];
        mStrays = new float[count];
    }

    /// <summary>Looks at the whole surface.</summary>
    public void Begin()
    {
        var places = new Dictionary<Vector3, int>(mPositions.Length);
        for (int i = 0; i < mPositions.Length; i++)
        {
            ref int place = ref CollectionsMarshal.GetValueRefOrAddDefault(places, mPositions[i], out bool isKnown);
            mPlaceOf[i] = isKnown ? place : place = i;
        }
        DropFlat();
        FindAround();
        for (int t = 0; t < mTriangles; t++)
            AddPlanes(t);
    }

    /// <summary>Goes on until the surface would stray further than this, in the mesh's space.</summary>
    public void Thin(float error)
    {
        int before;
        do
        {
            before = mTriangles;
            DrawTogether(error);
            DropFlat();
            FindAround();
        }
        while (mTriangles < before * WORTH_IT);
    }

    /// <summary>What is left of a submesh.</summary>
    public int[] TrianglesOf(int submesh) => [.. mCorners.Take(mTriangles * 3).Where((_, i) => mSubmeshOf[i / 3] == submesh)];

    /// <summary>The cheapest ones first; who lies beside one that went waits for the next round.</summary>
    private void DrawTogether(float error)
    {
        double most = (double)error * error;
        int count = 0;
        for (int i = 0; i < mTriangles * 3; i++)
        {
            int a = mCorners[i], b = mCorners[i % 3 == 2 ? i - 2 : i + 1];
            double there = CostOf(a, b), back = CostOf(b, a);
            if (Math.Min(there, back) > most)
                continue;
            (mCosts[count], mEdges[count++]) = there <= back ? (there, (a, b)) : (back, (b, a));
        }
        Array.Sort(mCosts, mEdges, 0, count);
        Array.Clear(mIsTouched);
        foreach ((int from, int to) in mEdges.AsSpan(0, count))
        {
            int place = mPlaceOf[from], target = mPlaceOf[to];
            if (mIsTouched[place] || mIsTouched[target] || !CanMove(place, target))
                continue;
            float stray = mStrays[place] + StrayOf(place, target);
            if (stray > error)
                continue;
            mStrays[target] = Math.Max(mStrays[target], stray);
            foreach (int t in Around(place))
                for (int i = t * 3; i < t * 3 + 3; i++)
                {
                    mIsTouched[mPlaceOf[mCorners[i]]] = true;
                    if (mPlaceOf[mCorners[i]] == place)
                        mCorners[i] = MoveOf(mCorners[i]);
                }
            mQuadrics[target].Add(mQuadrics[place]);
        }
    }

    /// <summary>The square of the way by which the surface strays, or would have to for it to be as bad.</summary>
    private double CostOf(int from, int to)
    {
        Vector3 place = mPositions[to];
        double cost = 0, length = Vector3.DistanceSquared(mPositions[from], place);
        if (mColors.Length > 0)
        {
            Color32 a = mColors[from], b = mColors[to];
            cost += COLOR_COST * (Math.Abs(a.R - b.R) + Math.Abs(a.G - b.G) + Math.Abs(a.B - b.B)) / 255;
        }
        if (mBones.Length > 0 && mBones[from] != mBones[to])
            cost += BONES_COST * (1 - Shared(mBones[from], mBones[to]));
        return cost * length + mQuadrics[mPlaceOf[from]].ErrorAt(place);
    }

    /// <summary>How much the same bones move both, from 0 to 1.</summary>
    private static float Shared(in BoneWeight a, in BoneWeight b)
    {
        return Least(a.Bone0, a.Weight0, b) + Least(a.Bone1, a.Weight1, b)
            + Least(a.Bone2, a.Weight2, b) + Least(a.Bone3, a.Weight3, b);

        static float Least(int bone, float weight, in BoneWeight other)
        {
            float all = (other.Bone0 == bone ? other.Weight0 : 0) + (other.Bone1 == bone ? other.Weight1 : 0)
                + (other.Bone2 == bone ? other.Weight2 : 0) + (other.Bone3 == bone ? other.Weight3 : 0);
            return Math.Min(weight, all);
        }
    }

    /// <summary>
    /// Whether all vertices of a place find one at the other that goes on with their colour, no triangle turns over, and
    /// nothing thin becomes flat.
    /// </summary>
    private bool CanMove(int place, int target)
    {
        if (IsWaist(place, target))
            return false;
        mMoves.Clear();
        foreach (int t in Around(place))
        {
            (int at, int there) = (CornerAt(t, place), CornerAt(t, target));
            if (there < 0)
                continue;
            int known = MoveOf(at);
            if (known >= 0 && known != there)
                return false;
            if (known < 0)
                mMoves.Add((at, there));
        }
        foreach (int t in Around(place))
        {
            if (CornerAt(t, target) >= 0)
                continue;
            if (MoveOf(CornerAt(t, place)) < 0)
                return false;
            if (IsThere(t, place, target))
                return false;
            Vector3 before = NormalOf(t, -1, default), after = NormalOf(t, place, mPositions[target]);
            if (Vector3.Dot(before, after) < MOST_TURN * before.Length() * after.Length())
                return false;
        }
        return true;
    }

    /// <summary>
    /// Whether a third place beside both closes a ring with them that is no triangle, as around a stick: without one of the
    /// three, the stick would be gone, and what it holds would hang in the air.
    /// </summary>
    private bool IsWaist(int place, int target)
    {
        mBeside.Clear();
        int between = 0;
        foreach (int t in Around(place))
        {
            if (CornerAt(t, target) >= 0)
                between++;
            for (int i = t * 3; i < t * 3 + 3; i++)
                mBeside.Add(mPlaceOf[mCorners[i]]);
        }
        mBeside.Remove(place);
        mBeside.Remove(target);
        foreach (int t in Around(target))
            for (int i = t * 3; i < t * 3 + 3; i++)
                if (mBeside.Remove(mPlaceOf[mCorners[i]]))
                    between--;
        return between < 0;
    }

    /// <summary>Whether a triangle would cover another one, once one of its places has moved.</summary>
    private bool IsThere(int triangle, int place, int target)
    {
        foreach (int t in Around(target))
        {
            int same = 0;
            for (int i = triangle * 3; i < triangle * 3 + 3; i++)
                if (mPlaceOf[mCorners[i]] != place && CornerAt(t, mPlaceOf[mCorners[i]]) >= 0)
                    same++;
            if (same == 2)
                return true;
        }
        return false;
    }

    /// <summary>
    /// How far a place would be from the surface once it is gone. What the planes tell is a mean, in which the small end of
    /// a long stick hardly counts.
    /// </summary>
    private float StrayOf(int place, int target)
    {
        Vector3 from = mPositions[place], to = mPositions[target];
        float nearest = Vector3.DistanceSquared(from, to);
        foreach (int t in Around(place))
        {
            if (CornerAt(t, target) >= 0)
                continue;
            int first = t * 3;
            while (mPlaceOf[mCorners[first]] != place)
                first++;
            Vector3 b = mPositions[mCorners[t * 3 + (first + 1) % 3]], c = mPositions[mCorners[t * 3 + (first + 2) % 3]];
            nearest = Math.Min(nearest, DistanceSquared(from, to, b, c));
        }
        return MathF.Sqrt(nearest);
    }

    /// <summary>From a point to a triangle.</summary>
    private static float DistanceSquared(Vector3 point, Vector3 a, Vector3 b, Vector3 c)
    {
        Vector3 normal = Vector3.Cross(b - a, c - a);
        if (IsInside(a, b) && IsInside(b, c) && IsInside(c, a))
        {
            float above = Vector3.Dot(point - a, normal);
            return above * above / normal.LengthSquared();
        }
        return Math.Min(ToLine(a, b), Math.Min(ToLine(b, c), ToLine(c, a)));

        bool IsInside(Vector3 from, Vector3 to) => Vector3.Dot(Vector3.Cross(to - from, point - from), normal) > 0;

        float ToLine(Vector3 from, Vector3 to)
        {
            Vector3 way = to - from;
            float along = Math.Clamp(Vector3.Dot(point - from, way) / Math.Max(way.LengthSquared(), float.Epsilon), 0, 1);
            return Vector3.DistanceSquared(point, from + way * along);
        }
    }

    private int MoveOf(int vertex)
    {
        foreach ((int from, int to) in mMoves)
            if (from == vertex)
                return to;
        return -1;
    }

    /// <summary>The vertex by which a triangle touches a place; -1 where it doesn't.</summary>
    private int CornerAt(int triangle, int place)
    {
        for (int i = triangle * 3; i < triangle * 3 + 3; i++)
            if (mPlaceOf[mCorners[i]] == place)
                return mCorners[i];
        return -1;
    }

    /// <summary>As long as twice the triangle's area, with one of its places moved.</summary>
    private Vector3 NormalOf(int triangle, int moved, Vector3 to)
    {
        Vector3 a = At(triangle * 3), b = At(triangle * 3 + 1), c = At(triangle * 3 + 2);
        return Vector3.Cross(b - a, c - a);

        Vector3 At(int corner) => mPlaceOf[mCorners[corner]] == moved ? to : mPositions[mCorners[corner]];
    }

    private void DropFlat()
    {
        int kept = 0;
        for (int t = 0; t < mTriangles; t++)
        {
            (int a, int b, int c) = (mCorners[t * 3], mCorners[t * 3 + 1], mCorners[t * 3 + 2]);
            if (mPlaceOf[a] == mPlaceOf[b] || mPlaceOf[b] == mPlaceOf[c] || mPlaceOf[c] == mPlaceOf[a])
                continue;
            (mCorners[kept * 3], mCorners[kept * 3 + 1], mCorners[kept * 3 + 2]) = (a, b, c);
            mSubmeshOf[kept++] = mSubmeshOf[t];
        }
        mTriangles = kept;
    }

    private ReadOnlySpan<int> Around(int place) => mAround.AsSpan(mFirstAround[place]..mFirstAround[place + 1]);

    private void FindAround()
    {
        Array.Clear(mFirstAround);
        foreach (int corner in mCorners.AsSpan(0, mTriangles * 3))
            mFirstAround[mPlaceOf[corner]]++;
        for (int i = 1; i < mFirstAround.Length; i++)
            mFirstAround[i] += mFirstAround[i - 1];
        // Filled from behind, so that each number ends up at its place's first triangle.
        for (int i = mTriangles * 3 - 1; i >= 0; i--)
            mAround[--mFirstAround[mPlaceOf[mCorners[i]]]] = i / 3;
    }

    private void AddPlanes(int triangle)
    {
        Vector3 normal = NormalOf(triangle, -1, default);
        float area = normal.Length();
        if (area == 0)
            return;
        normal /= area;
        for (int i = 0; i < 3; i++)
        {
            int from = mCorners[triangle * 3 + i], to = mCorners[triangle * 3 + (i + 1) % 3];
            Vector3 place = mPositions[from], along = mPositions[to] - place;
            mQuadrics[mPlaceOf[from]].AddPlane(normal, place, area, area);
            if (!IsEdge(triangle, from, to))
                continue;
            Vector3 side = Vector3.Normalize(Vector3.Cross(along, normal));
            mQuadrics[mPlaceOf[from]].AddPlane(side, place, along.LengthSquared() * EDGE_WEIGHT, 0);
            mQuadrics[mPlaceOf[to]].AddPlane(side, place, along.LengthSquared() * EDGE_WEIGHT, 0);
        }
    }

    /// <summary>Whether a sheet ends there, or a coloured field.</summary>
    private bool IsEdge(int triangle, int from, int to)
    {
        foreach (int other in Around(mPlaceOf[from]))
        {
            if (other == triangle || CornerAt(other, mPlaceOf[to]) is not (>= 0 and var there))
                continue;
            int here = CornerAt(other, mPlaceOf[from]);
            return mSubmeshOf[other] != mSubmeshOf[triangle] || mColors.Length > 0
                && (mColors[here] != mColors[from] || mColors[there] != mColors[to]);
        }
        return true;
    }

    /// <summary>The sum of many planes: for any place, the mean square of its distances to them.</summary>
    private struct Quadric
    {
        private double mXX, mXY, mXZ, mYY, mYZ, mZZ, mX, mY, mZ, mRest, mWeight;

        /// <param name="counted">The weight with which it counts in the mean.</param>
        public void AddPlane(Vector3 normal, Vector3 place, double weight, double counted)
        {
            double x = normal.X, y = normal.Y, z = normal.Z, d = -(x * place.X + y * place.Y + z * place.Z);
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
            mWeight += counted;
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

        public readonly double ErrorAt(Vector3 p)
        {
            double x = p.X, y = p.Y, z = p.Z;
            double sum = x * (mXX * x + 2 * (mXY * y + mXZ * z + mX)) + y * (mYY * y + 2 * (mYZ * z + mY))
                + z * (mZZ * z + 2 * mZ) + mRest;
            return mWeight > 0 ? Math.Abs(sum) / mWeight : 0;
        }
    }
}
