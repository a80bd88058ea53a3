using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;
using Lua;

namespace Kestrun.Journeys;

/// <summary>
/// Records what a client shows and plays for some fighters: motions, effects, sounds, lost health and movement. Two clients that show the
/// same fight have the same recording. Standing and running aren't recorded, because they depend on chance: <see
/// cref="GameClient.GetEntityState"/> compares them.
/// </summary>
/// <param name="fighters">The names for the recording, and the IDs on this client.</param>
internal sealed class FightRecorder((string Name, long Id)[] fighters)
{
    private const string KESTREL = "kestrel";
    /// <summary>Several hits at the same time sound like one, so this sound isn't counted.</summary>
    private const string HIT_SOUND = "hit";
    /// <summary>An effect belongs to the nearest fighter, if that is less than this many metres away.</summary>
    private const float EFFECT_DISTANCE = 2.5f;
    /// <summary>The greatest ID in the tables of effects, models and bullets.</summary>
    private const int MAX_ROW = 999;
    /// <summary>A fighter that moves by more metres in one frame was put somewhere else. Its path begins there.</summary>
    private const float MAX_STEP = 3;

    /// <summary>Motions of standing and running.</summary>
    private static readonly string[] mIdleMotions =
        ["stand", "run", "run_quick", "run_stone", "ride_stand", "ride_run", "mount_stand", "mount_run", "show", "follow", "circle"];
    /// <summary>Effects that only show the player the target and the way.</summary>
    private static readonly string[] mMarkers = ["aim", "way", "way_left", "way_right", "arrival"];
    private static readonly SpecialEffect[] mScreenEffects =
        [SpecialEffect.BehitColor, SpecialEffect.ShakeCamera, SpecialEffect.WhiteScreen, SpecialEffect.RadialBlur];
    /// <summary>The names of the objects of all recorded effects.</summary>
    private static readonly HashSet<string> mEffects = [.. Enumerable.Range(1, MAX_ROW).Select(GetEffectName).Except(mMarkers)];
    /// <summary>Effects that play until something ends them.</summary>
    private static readonly HashSet<string> mLastingEffects = [.. FindLastingEffects()];
    /// <summary>Effects that play where a hit lands.</summary>
    private static readonly HashSet<string> mHitEffects = [.. FindHitEffects()];

    private readonly List<Recording> mRecordings = [.. fighters.Select(fighter => new Recording(fighter.Name, fighter.Id))];
    private readonly List<AudioSource> mSources = [];
    /// <summary>The objects of the effects that were shown in the last frame, and of those found in this frame.</summary>
    private HashSet<SceneObject> mShownEffects = [], mFoundEffects = [];

    private static Game.SceneManager Scene => GlobalContext.sceneManager;

    /// <summary>
    /// Starts a recording of some fighters, and of the kestrel that belongs to the first one. From then on, nothing on this client depends
    /// on chance.
    /// </summary>
    public static FightRecorder Start((string Name, long Id)[] fighters)
    {
        RandomHelper.globalRandom = new ConstantRandom();
        HeroControl.RunScript("""
            local events, strength = require("events"), require("play.strength")
            if not damageNumbers then
                events.listen(events.DAMAGE, function(hitter, target, amount, damageType)
                    local id = tostring(target)
                    local number = math.abs(amount) + strength.getExtraDamage(hitter, target, amount)
                    damageNumbers[id] = ("%s %d:%d"):format(damageNumbers[id] or "", damageType, number)
                end)
            end
            damageNumbers = {}
            """);
        long kestrel = HeroControl.FindNearby<PetData>().FirstOrDefault(pet => pet.belongID == fighters[0].Id)?.id ?? 0;
        var recorder = new FightRecorder([.. fighters, (KESTREL, kestrel)]);
        // Motions, sounds and effects that play already don't belong to the recording.
        recorder.RecordFrame();
        recorder.mRecordings.ForEach(recording => recording.Clear());
        return recorder;
    }

    /// <summary>Called after each frame.</summary>
    public void RecordFrame()
    {
        mFoundEffects.Clear();
        foreach (Recording recording in mRecordings)
        {
            BaseEntity? entity = Scene.GetObjectById<BaseEntity>(recording.Id);
            Transform? transform = entity?.transform;
            if (transform != null)
                Record(recording, entity!, transform);
        }
        RecordEffects(GlobalContext.effectParent.Transform, owner: null);
        (mShownEffects, mFoundEffects) = (mFoundEffects, mShownEffects);
    }

    /// <summary>Returns the recording: values by the name of a fighter and a property.</summary>
    public Dictionary<string, string> GetRecording()
    {
        var values = new Dictionary<string, string>();
        foreach (Recording recording in mRecordings)
        {
            string name = recording.Name;
            values[$"{name}: motions"] = string.Join(' ', recording.Motions);
            values[$"{name}: hit effects"] = string.Join(' ', recording.Effects.Intersect(mHitEffects).Order());
            values[$"{name}: screen effects"] = string.Join(' ', recording.ScreenEffects.Order());
            values[$"{name}: damage numbers"] = GetDamageNumbers(recording.Id);
            values[$"{name}: health lost"] = $"{recording.LostHealth}";
            values[$"{name}: seconds of motions"] = $"{recording.MotionSeconds:F1}";
            // The kestrel circles around its hero, and is somewhere else on each client.
            if (name == KESTREL)
                continue;
            values[$"{name}: metres at most"] = $"{recording.MaxDistance:F1}";
            values[$"{name}: metres to the east and north"] = $"{recording.Movement.X:F1} {recording.Movement.Z:F1}";
            values[$"{name}: direction"] = $"{recording.Forward.X:F1} {recording.Forward.Z:F1}";
        }
        // An effect can play near another fighter than the one that caused it, so these are recorded for all fighters together.
        values["effects"] = string.Join(' ', mRecordings.SelectMany(recording => recording.Effects).Except(mHitEffects).Order());
        values["effects at the end"] = string.Join(' ', mShownEffects.Select(effect => effect.Name).Intersect(mLastingEffects).Order());
        values["sounds"] = string.Join(' ', mRecordings.SelectMany(recording => recording.Sounds).GroupBy(sound => sound)
            .Select(group => group.Key == HIT_SOUND ? HIT_SOUND : $"{group.Key}×{group.Count()}").Order());
        return values;
    }

    private void Record(Recording recording, BaseEntity entity, Transform transform)
    {
        RecordHealth(recording);
        RecordMovement(recording, entity);
        if (!entity.isActive)
            return;
        RecordMotions(recording, transform.SceneObject);
        RecordSounds(recording, transform.SceneObject);
        RecordEffects(transform, recording);
    }

    private static void RecordHealth(Recording recording)
    {
        // An entity that leaves the client's view and comes back has new data.
        if (Scene.GetEntityData(recording.Id) is { } data && data != recording.Data)
        {
            recording.Data = data;
            recording.Health = GetHealth(recording);
            data.effect.Bind(_ =>
            {
                if (mScreenEffects.Contains(data.effect.type))
                    recording.ScreenEffects.Add($"{data.effect.type}");
            });
        }
        long health = GetHealth(recording);
        recording.LostHealth += Math.Max(0, recording.Health - health);
        recording.Health = health;
    }

    private static void RecordMovement(Recording recording, BaseEntity entity)
    {
        if (recording.Position is not { } last || Vector3.Distance(last, entity.position) > MAX_STEP)
            recording.Start = entity.position;
        recording.Position = entity.position;
        recording.Movement = entity.position - recording.Start;
        recording.Forward = entity.forward;
        recording.MaxDistance = Math.Max(recording.MaxDistance, recording.Movement.Length());
    }

    private static void RecordMotions(Recording recording, SceneObject entity)
    {
        foreach (AnimationState motion in entity.GetComponents<AnimationPlayer>().SelectMany(player => player))
        {
            if (mIdleMotions.Contains(motion.Name))
                continue;
            if (!motion.Enabled)
            {
                recording.MotionTimes.Remove(motion.Name);
                continue;
            }
            bool wasPlaying = recording.MotionTimes.TryGetValue(motion.Name, out float lastTime);
            bool hasRestarted = motion.Wrap != WrapMode.Loop && motion.Time < lastTime;
            if (!wasPlaying || hasRestarted)
                recording.Motions.Add(motion.Name);
            recording.MotionTimes[motion.Name] = motion.Time;
        }
        if (recording.MotionTimes.Count > 0)
            recording.MotionSeconds += Time.Delta;
    }

    private void RecordSounds(Recording recording, SceneObject entity)
    {
        entity.GetInChildren(mSources);
        foreach (AudioSource source in mSources)
        {
            bool hasStarted = source.IsPlaying && source.Time < recording.SoundTimes.GetValueOrDefault(source, float.MaxValue);
            recording.SoundTimes[source] = source.IsPlaying ? source.Time : float.MaxValue;
            if (!hasStarted)
                continue;
            string sound = source.Clip!.Name;
            bool isStep = sound.StartsWith("step_", StringComparison.Ordinal) || sound == "hooves";
            if (!isStep)
                recording.Sounds.Add(sound);
        }
    }

    /// <summary>Records the effects below an object that were not shown in the last frame.</summary>
    /// <param name="owner">The fighter to which the effects belong. Null for the nearest one.</param>
    private void RecordEffects(Transform parent, Recording? owner)
    {
        for (int i = 0; i < parent.ChildCount; i++)
        {
            SceneObject child = parent.GetChild(i).SceneObject;
            if (!child.ActiveInHierarchy)
                continue;
            if (!mEffects.Contains(child.Name))
            {
                if (owner is not null)
                    RecordEffects(child.Transform, owner);
                continue;
            }
            mFoundEffects.Add(child);
            if (!mShownEffects.Contains(child))
                (owner ?? FindNearest(child.Transform.Position))?.Effects.Add(child.Name);
        }
    }

    private Recording? FindNearest(Vector3 position) => mRecordings
        .Where(recording => recording.Data is not null && recording.Name != KESTREL)
        .Select(recording => (Recording: recording, Distance: GetGroundDistance(recording.Data!.coreData.position, position)))
        .Where(candidate => candidate.Distance < EFFECT_DISTANCE)
        .OrderBy(candidate => candidate.Distance)
        .FirstOrDefault().Recording;

    private static float GetGroundDistance(Vector3 a, Vector3 b) => ((a - b) with { Y = 0 }).Length();

    /// <summary>
    /// Returns the numbers that the player saw above a fighter, each with its type. They are sorted, because hits at the same time have no
    /// order.
    /// </summary>
    private static string GetDamageNumbers(long id)
    {
        using LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        using var damageNumbers = (LuaTable)globals["damageNumbers"]!;
        string numbers = $"{damageNumbers[id.ToString(CultureInfo.InvariantCulture)]}";
        return string.Join(' ', numbers.Split(' ', StringSplitOptions.RemoveEmptyEntries).Order());
    }

    private static long GetHealth(Recording recording) => (recording.Data as FightData)?.propertyData.GetLongProp(PropDefine.hp) ?? 0;

    private static IEnumerable<string> FindLastingEffects() => Enumerable.Range(1, MAX_ROW)
        .Where(effect => ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, effect) is { duration: 0 })
        .Select(GetEffectName);

    private static IEnumerable<string> FindHitEffects()
    {
        int[] rows = [.. Enumerable.Range(1, MAX_ROW)];
        IEnumerable<HitBoxStruct> hitBoxesOfMotions = rows
            .Select(model => ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, model))
            .SelectMany(model => model?.actionDic.Values.ToArray() ?? [])
            .SelectMany(motion => motion.hitBox ?? []);
        IEnumerable<HitBoxStruct> hitBoxesOfBullets = rows
            .SelectMany(bullet => ConfigHelper.GetConfig<BulletConfig>(ResourceDefine.BulletCfg, bullet)?.hitBox ?? []);
        return hitBoxesOfMotions.Concat(hitBoxesOfBullets).Select(hitBox => GetEffectName(hitBox.hitEffectId));
    }

    /// <summary>Returns the name of an effect's object, or an empty text if there is no such effect.</summary>
    private static string GetEffectName(int effect)
    {
        EffectConfig? row = ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, effect);
        if (row is null)
            return "";
        string? file = ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, row.modelId)?.modelPrefabName;
        return Path.GetFileNameWithoutExtension(file) ?? "";
    }

    /// <summary>What was recorded of one fighter.</summary>
    private sealed class Recording(string name, long id)
    {
        public readonly string Name = name;
        public readonly long Id = id;
        public EntityData? Data;
        public long Health, LostHealth;
        /// <summary>The playing motions by name, with the time in each that was reached in the last frame.</summary>
        public readonly Dictionary<string, float> MotionTimes = [];
        /// <summary>The time in each sound that was reached in the last frame, or the greatest number if it didn't play.</summary>
        public readonly Dictionary<AudioSource, float> SoundTimes = [];
        public readonly List<string> Motions = [], Sounds = [];
        public readonly HashSet<string> Effects = [], ScreenEffects = [];
        /// <summary>Where the fighter's path began, and how far and in which direction it is away from there.</summary>
        public Vector3 Start, Movement;
        public Vector3 Forward;
        public Vector3? Position;
        public float MaxDistance, MotionSeconds;

        /// <summary>Forgets what has begun before the recording.</summary>
        public void Clear()
        {
            Motions.Clear();
            Sounds.Clear();
            Effects.Clear();
            ScreenEffects.Clear();
            MotionSeconds = 0;
        }
    }
}
