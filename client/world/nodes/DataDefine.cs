/*
 * Gives the nodes of an entity's tree their string keys. A node class passes its constant to the
 * KxData constructor, as CosPlayData, OutLookData and EffectData do, and code that looks the node
 * up uses the same constant. The values must stay distinct, since two nodes with equal names in
 * one tree couldn't be told apart by name. The compiler copies constants into the code that uses
 * them, so other assemblies must be rebuilt after a value changes.
 */
namespace Kestrun.Data;

/// <summary>The names of the nodes in an entity's tree, by which <see cref="KxData.GetData"/> finds them.</summary>
public static class DataDefine
{
    public const string Root = "root";
    public const string Core = "core";
    public const string Pos = "pos";
    public const string Forward = "forward";
    public const string CreateHandler = "createHandler";
    public const string DelHandler = "delHandler";
    public const string MoveHandler = "moveHandler";
    public const string DieHandler = "dieHandler";
    public const string RollHandler = "rollHandler";
    public const string FadeHandler = "fadeHandler";
    public const string SkillHandler = "skillHandler";
    public const string RotateHandler = "rotateHandler";
    public const string FlyHandler = "flyHandler";
    public const string LootStateHandler = "lootStateHnadler";
    public const string Prop = "prop";
    public const string ChangeProp = "changeProp";
    public const string BehitBox = "behitBox";
    public const string AttackBox = "attackBox";
    public const string SkillCD = "skillCD";
    public const string Feature = "feature";
    public const string Buff = "buff";
    public const string BuffNotify = "buffNotify";
    public const string State = "state";
    public const string Effect = "effect";
    public const string Model = "model";
    /// <summary>
    /// OutLookData registers under this value, which is all lower case, unlike the constant's name.
    /// </summary>
    public const string OutLook = "outlook";
    public const string Stick = "stick";
    /// <summary>
    /// The value isn't the constant's name in another case, so a search for "click" as a whole
    /// string misses it.
    /// </summary>
    public const string Click = "clickGround";
    public const string Jump = "jump";
    public const string Damage = "damage";
    public const string CosPlay = "cosplay";
    public const string AoiSkill = "aoiSkill";
    public const string SpecialSkill = "specialSkill";
    public const string GestSkill = "gestSkill";
}
