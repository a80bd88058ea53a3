using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;
using Lua;

namespace Kestrun.Journeys;

/// <summary>
/// Notes what a player sees and hears of some fighters: their motions, effects and sounds, how hard blows shake his picture, and
/// what they lose. Where they stand about or run, one look at the end tells.
/// </summary>
/// <param name="watched">Their numbers here, by what they are called.</param>
internal sealed class FightRecorder((string Name, long Id)[] watched)
{
    private const string KESTREL = "kestrel";
    /// <summary>Blows may land at the same time, and sound like one.</summary>
    private const string THUD = "hit";
    /// <summary>Metres from somebody's middle within which an effect is his.</summary>
    private const float NEAR = 2.5f;

    /// <summary>Rows of a table have lower numbers.</summary>
    private const int MOST = 999;
    /// <summary>A step farther than this leads elsewhere.</summary>
    private const float STRIDE = 3;

    /// <summary>These come and go with each step, and as chance has it.</summary>
    private static readonly string[] mIdle =
        ["stand", "run", "run_quick", "run_stone", "ride_stand", "ride_run", "mount_stand", "mount_run", "show", "follow", "circle"];
    /// <summary>The player's own signs: whom he means, and where to go.</summary>
    private static readonly string[] mSigns = ["aim", "way", "way_left", "way_right", "arrival"];
    private static readonly SpecialEffect[] mShocks =
        [SpecialEffect.BehitColor, SpecialEffect.ShakeCamera, SpecialEffect.WhiteScreen, SpecialEffect.RadialBlur];
    private static readonly HashSet<string> mEffects = [.. FindEffects().Except(mSigns)];
    /// <summary>Those that play until somebody ends them.</summary>
    private static readonly HashSet<string> mLasting = [.. FindLasting()];
    /// <summary>Those that burst where a blow lands.</summary>
    private static readonly HashSet<string> mBursts = [.. FindBursts()];

    private readonly List<Body> mBodies = [.. watched.Select(one => new Body(one.Name, one.Id))];
    private readonly List<AudioSource> mSources = [];
    private HashSet<SceneObject> mShown = [], mNow = [];

    /// <summary>It begins now, and nothing is chance any more. The kestrel of the first one belongs to it.</summary>
    public static FightRecorder Start((string Name, long Id)[] watched)
    {
        RandomHelper.globalRandom = new ConstantRandom();
        HeroControl.RunScript("""
            local events, strength = require("events"), require("play.strength")
            if not told then
                events.listen(events.DAMAGE, function(hitter, target, amount, what)
                    local id = tostring(target)
                    told[id] = ("%s %d:%d"):format(told[id] or "", what, math.abs(amount) + strength.getExtraDamage(hitter, target, amount))
                end)
            end
            told = {}
            """);
        long kestrel = HeroControl.FindNearby<PetData>().FirstOrDefault(pet => pet.belongID == watched[0].Id)?.id ?? 0;
        var witness = new FightRecorder([.. watched, (KESTREL, kestrel)]);
        // What has begun already is no part of it.
        witness.RecordFrame();
        witness.mBodies.ForEach(body => body.Forget());
        return witness;
    }

    private static Game.SceneManager Scene => GlobalContext.sceneManager;

    /// <summary>After each frame.</summary>
    public void RecordFrame()
    {
        mNow.Clear();
        foreach (Body body in mBodies)
            if (Scene.GetObjectById<BaseEntity>(body.Id) is { } being && being.transform.OrNull() is { } home)
                RecordFrame(body, being, home);
        FindEffects(GlobalContext.effectParent.Transform, null);
        (mShown, mNow) = (mNow, mShown);
    }

    /// <returns>By names: what happened to each of them, in its order where that counts.</returns>
    public Dictionary<string, string> GetRecording()
    {
        var told = new Dictionary<string, string>();
        foreach (Body body in mBodies)
        {
            told[$"{body.Name}: motions"] = string.Join(' ', body.Motions);
            told[$"{body.Name}: bursts"] = string.Join(' ', body.Effects.Intersect(mBursts).Order());
            told[$"{body.Name}: picture"] = string.Join(' ', body.Picture.Order());
            told[$"{body.Name}: numbers"] = NumbersOf(body.Id);
            told[$"{body.Name}: life lost"] = $"{body.Lost}";
            told[$"{body.Name}: seconds of motions"] = $"{body.Seconds:F1}";
            // It circles about her.
            if (body.Name == KESTREL)
                continue;
            told[$"{body.Name}: metres at most"] = $"{body.Farthest:F1}";
            told[$"{body.Name}: metres to the east and north"] = $"{body.Way.X:F1} {body.Way.Z:F1}";
            told[$"{body.Name}: looks east and north"] = $"{body.Forward.X:F1} {body.Forward.Z:F1}";
        }
        // Somebody may stand where another one's effect plays.
        told["effects"] = string.Join(' ', mBodies.SelectMany(body => body.Effects).Except(mBursts).Order());
        told["effects at the end"] = string.Join(' ', mShown.Select(effect => effect.Name).Intersect(mLasting).Order());
        told["sounds"] = string.Join(' ', mBodies.SelectMany(body => body.Sounds).GroupBy(sound => sound)
            .Select(sound => sound.Key == THUD ? THUD : $"{sound.Key}×{sound.Count()}").Order());
        return told;
    }

    private void RecordFrame(Body body, BaseEntity being, Transform home)
    {
        if (Scene.GetEntityData(body.Id) is { } data && data != body.Data)
        {
            body.Data = data;
            body.Life = LifeOf(body);
            data.effect.Bind(_ =>
            {
                if (mShocks.Contains(data.effect.type))
                    body.Picture.Add($"{data.effect.type}");
            });
        }
        body.Lost += Math.Max(0, body.Life - LifeOf(body));
        body.Life = LifeOf(body);
        if (body.Place is not { } last || Vector3.Distance(last, being.position) > STRIDE)
            body.Start = being.position;
        body.Place = being.position;
        (body.Way, body.Forward) = (being.position - body.Start, being.forward);
        body.Farthest = Math.Max(body.Farthest, body.Way.Length());
        if (!being.isActive)
            return;
        foreach (AnimationState motion in home.SceneObject.GetComponents<AnimationPlayer>().SelectMany(player => player))
        {
            if (mIdle.Contains(motion.Name))
                continue;
            bool isNew = motion.Enabled && (!body.Playing.TryGetValue(motion.Name, out float before) ||
                motion.Wrap != WrapMode.Loop && motion.Time < before);
            if (isNew)
                body.Motions.Add(motion.Name);
            if (motion.Enabled)
                body.Playing[motion.Name] = motion.Time;
            else
                body.Playing.Remove(motion.Name);
        }
        if (body.Playing.Count > 0)
            body.Seconds += Time.Delta;
        home.SceneObject.GetInChildren(mSources);
        foreach (AudioSource source in mSources)
        {
            bool isNew = source.IsPlaying && source.Time < body.Heard.GetValueOrDefault(source, float.MaxValue);
            body.Heard[source] = source.IsPlaying ? source.Time : float.MaxValue;
            if (isNew && !source.Clip!.Name.StartsWith("step_", StringComparison.Ordinal) && source.Clip.Name != "hooves")
                body.Sounds.Add(source.Clip.Name);
        }
        FindEffects(home, body);
    }

    /// <summary>Those that have begun to show.</summary>
    /// <param name="owner">Whose they are; null for whoever is near.</param>
    private void FindEffects(Transform home, Body? owner)
    {
        for (int i = 0; i < home.ChildCount; i++)
        {
            SceneObject part = home.GetChild(i).SceneObject;
            if (!part.ActiveInHierarchy)
                continue;
            if (!mEffects.Contains(part.Name))
            {
                if (owner is not null)
                    FindEffects(part.Transform, owner);
                continue;
            }
            mNow.Add(part);
            if (!mShown.Contains(part))
                (owner ?? FindNearest(part.Transform.Position))?.Effects.Add(part.Name);
        }
    }

    private Body? FindNearest(Vector3 place) => mBodies
        .Where(body => body.Data is not null && body.Name != KESTREL)
        .Select(body => (Body: body, Away: ((body.Data!.coreData.position - place) with { Y = 0 }).Length()))
        .Where(one => one.Away < NEAR)
        .OrderBy(one => one.Away)
        .FirstOrDefault().Body;

    /// <summary>Those that popped out of him, each after its kind. What comes at the same time has no order.</summary>
    private static string NumbersOf(long id)
    {
        using LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        using var told = (LuaTable)globals["told"]!;
        string numbers = $"{told[id.ToString(CultureInfo.InvariantCulture)]}";
        return string.Join(' ', numbers.Split(' ', StringSplitOptions.RemoveEmptyEntries).Order());
    }

    private static long LifeOf(Body body) => (body.Data as FightData)?.propertyData.GetLongProp(PropDefine.hp) ?? 0;

    /// <summary>The objects of all effects that the game has.</summary>
    private static IEnumerable<string> FindEffects() => Enumerable.Range(1, MOST).Select(NameOf);

    private static IEnumerable<string> FindLasting() => Enumerable.Range(1, MOST)
        .Where(effect => ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, effect) is { duration: 0 })
        .Select(NameOf);

    private static IEnumerable<string> FindBursts()
    {
        int[] rows = [.. Enumerable.Range(1, MOST)];
        IEnumerable<HitBoxStruct> ofMotions = rows
            .Select(model => ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, model))
            .SelectMany(model => model?.actionDic.Values.ToArray() ?? [])
            .SelectMany(motion => motion.hitBox ?? []);
        IEnumerable<HitBoxStruct> ofBullets = rows
            .SelectMany(bullet => ConfigHelper.GetConfig<BulletConfig>(ResourceDefine.BulletCfg, bullet)?.hitBox ?? []);
        return ofMotions.Concat(ofBullets).Select(blow => NameOf(blow.hitEffectId));
    }

    private static string NameOf(int effect) =>
        ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, effect) is { } row &&
        ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, row.modelId) is { modelPrefabName: { } file }
            ? Path.GetFileNameWithoutExtension(file)
            : "";

    private sealed class Body(string name, long id)
    {
        public readonly string Name = name;
        public readonly long Id = id;
        public EntityData? Data;
        public long Life, Lost;
        /// <summary>Where in each motion and sound he was in the last frame.</summary>
        public readonly Dictionary<string, float> Playing = [];
        public readonly Dictionary<AudioSource, float> Heard = [];
        public readonly List<string> Motions = [], Sounds = [];
        public readonly HashSet<string> Effects = [], Picture = [];
        public Vector3 Start, Way, Forward;
        public Vector3? Place;
        public float Farthest, Seconds;

        public void Forget()
        {
            Motions.Clear();
            Sounds.Clear();
            Effects.Clear();
            Picture.Clear();
            Seconds = 0;
        }
    }
}
