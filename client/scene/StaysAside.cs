using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun;

/// <summary>
/// A component for an entity that flies next to the hero. It keeps the entity's body away from the hero, and out of the
/// line between the camera and the hero. An entity that fights isn't moved. Taps pass through the entity and select what
/// is behind it.
/// </summary>
public sealed class StaysAside : Behaviour
{
    /// <summary>Metres from the hero's feet to the middle of the hero and the mount together.</summary>
    private const float HERO_MIDDLE = 2;
    /// <summary>The line of sight begins this many metres behind the hero, and ends at the camera.</summary>
    private const float BEHIND_HERO = 3;
    /// <summary>How fast the body moves aside. After 1 / SPEED seconds, about a third of the distance is left.</summary>
    private const float SPEED = 4;

    /// <summary>
    /// How much an entity near the line of sight moves up or to the right. Without this, an entity exactly on the line
    /// would have no direction in which it could move away.
    /// </summary>
    private const float SIDE_FACTOR = 0.3f;

    /// <summary>Metres to keep from the middle of other entities.</summary>
    private const float MIN_DISTANCE = 0.9f;

    /// <summary>Metres to keep from the hero and from the line of sight.</summary>
    public float radius = 2;
    /// <summary>True if the entity only moves sideways and keeps its height.</summary>
    public bool level;
    /// <summary>The name of the bone that moves the whole body.</summary>
    public string body = "Bip001";

    private readonly List<RayHit> mHits = [];
    private DataBehaviour? mOwner;
    private Transform? mBody;
    private Vector3 mOffset;
    /// <summary>The body's position according to its animation.</summary>
    private Vector3 mAnimatedPosition;
    /// <summary>
    /// The position to which this component has moved the body. If the body is still there in the next frame, the animation
    /// is paused because the entity is out of sight.
    /// </summary>
    private Vector3 mMovedPosition;

    protected override void OnStart()
    {
        mBody = Transform.Find(body);
        // Disable the collider so that taps pass through the entity. Don't remove it, because the entity's shadow still
        // uses its width.
        CapsuleCollider? bodyCollider = GetComponent<CapsuleCollider>();
        if (bodyCollider != null)
            bodyCollider.Enabled = false;
    }

    protected override void OnLate()
    {
        if (mBody == null || mBody.Parent == null)
            return;
        // If the body is still where this component has moved it, its animation is paused.
        if (mBody.LocalPosition != mMovedPosition)
            mAnimatedPosition = mBody.LocalPosition;
        Vector3 position = mBody.Parent.TransformPoint(mAnimatedPosition);
        // The body moves aside quickly at first and then more slowly, at any frame rate.
        float remainingPart = MathF.Exp(-SPEED * Time.Delta);
        mOffset = Vector3.Lerp(GetTargetOffset(position), mOffset, remainingPart);
        mBody.Position = position + mOffset;
        mMovedPosition = mBody.LocalPosition;
    }

    private Vector3 GetTargetOffset(Vector3 position)
    {
        if (mOwner == null)
            mOwner = GetComponent<DataBehaviour>();
        Camera? camera = Camera.Main;
        if (camera == null || SceneHelper.GetHeroData() is not { } hero || IsFighting())
            return default;
        Vector3 heroMiddle = hero.coreData.position + HERO_MIDDLE * Vector3.UnitY;
        Vector3 target = MoveAwayFromHero(heroMiddle, camera.Transform, position);
        // An entity that keeps its height (level) can't fly over others, so it moves around them.
        if (level)
            target = MoveAwayFromOthers(target);
        return target - position;
    }

    private bool IsFighting() =>
        mOwner != null && SceneHelper.GetEntityData(mOwner.id) is FightData data && data.IsFightState();

    private Vector3 MoveAwayFromHero(Vector3 heroMiddle, Transform camera, Vector3 position)
    {
        // Find the nearest point on the line of sight. The line starts behind the hero, because an entity that is close
        // behind the hero would seem to sit on the hero.
        Vector3 eye = camera.Position;
        Vector3 start = heroMiddle + BEHIND_HERO * Vectors.NormalizeOrZero(heroMiddle - eye);
        Vector3 line = eye - start;
        float lengthSquared = Math.Max(line.LengthSquared(), 0.01f);
        float part = Math.Clamp(Vector3.Dot(position - start, line) / lengthSquared, 0, 1);
        Vector3 nearest = start + part * line;
        if (level)
            nearest.Y = position.Y;

        Vector3 direction = position - nearest;
        float missingDistance = radius - direction.Length();
        if (missingDistance <= 0)
            return position;
        // The closer the entity is, the more it moves up, or to the right if it has to keep its height.
        Vector3 side = level ? camera.Right : Vector3.UnitY;
        return nearest + radius * Vectors.NormalizeOrZero(direction + SIDE_FACTOR * missingDistance * side);
    }

    /// <summary>
    /// Moves a position away from other players and from deputies (human fighters who accompany a player). Only needed
    /// for an entity that can't fly over them.
    /// </summary>
    private Vector3 MoveAwayFromOthers(Vector3 position)
    {
        Vector3 bottom = position - MIN_DISTANCE * Vector3.UnitY;
        // Without a direction, the sweep finds everything that is in the capsule now.
        Physics.CapsuleSweepAll(bottom, position, MIN_DISTANCE, direction: default, mHits, layers: Layers.Mask("Entity"));
        foreach (RayHit hit in mHits)
        {
            DataBehaviour? other = hit.Collider.SceneObject.GetComponent<DataBehaviour>();
            if (other == null || SceneHelper.IsHero(other.id))
                continue;
            if (SceneHelper.GetEntityData(other.id) is not (PlayerData or DeputyData))
                continue;
            Vector3 direction = (position - hit.Collider.Transform.Position) with { Y = 0 };
            position += Math.Max(0, MIN_DISTANCE - direction.Length()) * Vectors.NormalizeOrZero(direction);
        }
        return position;
    }
}
