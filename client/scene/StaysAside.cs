using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun;

/// <summary>
/// On what flies beside the hero: keeps its body away from the hero, and from the line on which the camera sees him.
/// Who fights goes where he must. Whoever taps it means what lies behind it.
/// </summary>
public sealed class StaysAside : Behaviour
{
    /// <summary>How high above his feet the hero's middle is, with what he rides.</summary>
    private const float MIDDLE = 2;
    private const float BEHIND = 3;
    /// <summary>A second divided by this later, a third of the way is left.</summary>
    private const float SPEED = 4;

    /// <summary>Metres that it keeps from the middle of others.</summary>
    private const float ELBOWS = 0.9f;

    /// <summary>Metres.</summary>
    public float radius = 2;
    /// <summary>It keeps its height, and only goes to the side.</summary>
    public bool level;
    /// <summary>The bone that carries it.</summary>
    public string body = "Bip001";

    private readonly List<RayHit> mHits = [];
    private DataBehaviour? mOwner;
    private Transform? mBody;
    private Vector3 mAside;
    /// <summary>Where the clip has put the body, and where it was moved from there. Out of sight no clip moves it.</summary>
    private Vector3 mPosed, mShown;

    protected override void OnStart()
    {
        mBody = Transform.Find(body);
        // Its shadow still goes by its width.
        CapsuleCollider? width = GetComponent<CapsuleCollider>();
        if (width != null)
            width.Enabled = false;
    }

    protected override void OnLate()
    {
        if (mBody == null || mBody.Parent == null)
            return;
        if (mBody.LocalPosition != mShown)
            mPosed = mBody.LocalPosition;
        Vector3 place = mBody.Parent.TransformPoint(mPosed);
        mAside = Vector3.Lerp(FindWay(place), mAside, MathF.Exp(-SPEED * Time.Delta));
        mBody.Position = place + mAside;
        mShown = mBody.LocalPosition;
    }

    private Vector3 FindWay(Vector3 place)
    {
        if (mOwner == null)
            mOwner = GetComponent<DataBehaviour>();
        Camera? camera = Camera.Main;
        if (camera == null || SceneHelper.GetHeroData() is not { } hero ||
            mOwner != null && SceneHelper.GetEntityData(mOwner.id) is FightData { } own && own.IsFightState())
            return default;
        Vector3 free = PassHero(hero.coreData.position + MIDDLE * Vector3.UnitY, camera.Transform, place);
        return (level ? FindRoom(free) : free) - place;
    }

    private Vector3 PassHero(Vector3 middle, Transform camera, Vector3 place)
    {
        Vector3 eye = camera.Position;
        // Who is close behind the hero seems to sit on him.
        Vector3 start = middle + BEHIND * Vectors.Unit(middle - eye), line = eye - start;
        float part = Math.Clamp(Vector3.Dot(place - start, line) / Math.Max(line.LengthSquared(), 0.01f), 0, 1);
        Vector3 nearest = start + part * line;
        if (level)
            nearest.Y = place.Y;
        Vector3 way = place - nearest;
        float missing = radius - way.Length();
        if (missing <= 0)
            return place;
        // The nearer, the more it goes upwards, or to the right.
        Vector3 aside = level ? camera.Right : Vector3.UnitY;
        return nearest + radius * Vectors.Unit(way + 0.3f * missing * aside);
    }

    /// <summary>What can't fly over those who walk beside him goes round them.</summary>
    private Vector3 FindRoom(Vector3 place)
    {
        Physics.CapsuleSweepAll(place - ELBOWS * Vector3.UnitY, place, ELBOWS, default, mHits, layers: Layers.Mask("Entity"));
        foreach (RayHit hit in mHits)
        {
            DataBehaviour? other = hit.Collider.SceneObject.GetComponent<DataBehaviour>();
            if (other == null || SceneHelper.IsHero(other.id) || SceneHelper.GetEntityData(other.id) is not (PlayerData or DeputyData))
                continue;
            Vector3 way = (place - hit.Collider.Transform.Position) with { Y = 0 };
            place += Math.Max(0, ELBOWS - way.Length()) * Vectors.Unit(way);
        }
        return place;
    }
}
