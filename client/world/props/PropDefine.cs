namespace Kestrun.Data;

/// <summary>The names of the properties that the client uses itself. Their types are in the table "prop_type".</summary>
public static class PropDefine
{
    public const string name = "name";
    public const string sex = "sex";
    public const string profession = "profession";
    public const string level = "level";
    public const string exp = "exp";
    public const string battle = "battle";
    public const string speed = "speed";
    public const string hp = "hp";
    public const string hpMax = "hpMax";
    public const string atk = "atk";
    public const string sunder = "sunder";
    public const string def = "def";
    public const string hit = "hit";
    public const string dodge = "dodge";
    public const string crit = "crit";
    public const string tenacity = "tenacity";
    public const string damagePlus = "damagePlus";
    public const string damageReduction = "damageReduction";
    public const string critRate = "critRate";
    public const string critImmunity = "critImmunity";
    public const string critDamage = "critDamage";
    public const string dodgeRate = "dodgeRate";
    public const string routRate = "routRate";
    public const string routImmunity = "routImmunity";
    public const string block = "block";
    public const string blockImmunity = "blockImmunity";
    public const string eleAtk = "eleAtk";
    public const string eleDef = "eleDef";
    public const string absorb = "absorb";
    public const string absorbImmunity = "absorbImmunity";
    public const string revenge = "revenge";
    public const string revengeImmunity = "revengeImmunity";
    public const string reversion = "reversion";
    public const string shield = "shield";
    public const string shieldMax = "shieldMax";
    public const string @super = "super";
    public const string pvpPlus = "pvpPlus";
    public const string pvpReduction = "pvpReduction";
    public const string pveDamageOne = "pveDamageOne";
    public const string pveDamageTwo = "pveDamageTwo";
    public const string pveDamageThree = "pveDamageThree";
    public const string pveDamageFour = "pveDamageFour";
    public const string hitPlus = "hitPlus";
    public const string skillPlus = "skillPlus";
    public const string pvpHHRate = "pvpHHRate";
    public const string pvpHHRes = "pvpHHRes";
    public const string pvpHHDmgPlus = "pvpHHDmgPlus";
    public const string pvpHHDmgDown = "pvpHHDmgDown";
    public const string pvpCQRate = "pvpCQRate";
    public const string pvpCQRes = "pvpCQRes";
    public const string pvpCQDmgPlus = "pvpCQDmgPlus";
    public const string pvpCQDmgDown = "pvpCQDmgDown";
    public const string pvpHDRate = "pvpHDRate";
    public const string pvpHDRes = "pvpHDRes";
    public const string pvpHDDmgPlus = "pvpHDDmgPlus";
    public const string pvpHDDmgDown = "pvpHDDmgDown";
    public const string pvpSBRate = "pvpSBRate";
    public const string pvpSBRes = "pvpSBRes";
    public const string pvpSBDmgPlus = "pvpSBDmgPlus";
    public const string pvpSBDmgDown = "pvpSBDmgDown";
    public const string pvpZMRate = "pvpZMRate";
    public const string pvpZMRes = "pvpZMRes";
    public const string pvpZMDmgPlus = "pvpZMDmgPlus";
    public const string pvpZMDmgDown = "pvpZMDmgDown";
    public const string pvpQKRate = "pvpQKRate";
    public const string pvpQKRes = "pvpQKRes";
    public const string pvpQKDmgPlus = "pvpQKDmgPlus";
    public const string pvpQKDmgDown = "pvpQKDmgDown";
    public const string pvpWXRate = "pvpWXRate";
    public const string pvpWXRes = "pvpWXRes";
    public const string pvpWXDmgPlus = "pvpWXDmgPlus";
    public const string pvpWXDmgDown = "pvpWXDmgDown";
    public const string fightState = "fightState";
    public const string pkMode = "pkMode";
    public const string practice = "practice";
    public const string campfire = "campfire";
    public const string teamId = "teamId";
    public const string gangId = "gangId";
    public const string titleId = "titleId";
    public const string honourId = "honourId";
    public const string evil = "evil";
    public const string campId = "campId";
    public const string arenaLevel = "arenaLevel";
    public const string isPhase = "isPhase";
    public const string isStory = "isStory";
    public const string isSafeArea = "isSafeArea";
    public const string titleArgs = "titleArgs";
    public const string rideId = "rideId";
    public const string jumpId = "jumpId";
    public const string gangPrivilege = "gangPrivilege";
    public const string gangPostType = "gangPostType";
    public const string serverId = "serverId";
    public const string gangName = "gangName";
    public const string gangSuffix = "gangSuffix";
    public const string worldLv = "worldLv";
    public const string teamLv = "teamLv";
    public const string playerLv = "playerLv";
    public const string avatarId = "avatarId";
    public const string isSoul = "isSoul";
    public const string impart = "impart";
    public const string masterName = "masterName";
    public const string emoji = "emoji";
    public const string quality = "quality";
    public const string driverId = "driverId";
    public const string passengerId = "passengerId";
    public const string passengerProfs = "passengerProfs";
    public const string driverMagicalId = "driverMagicalId";
    public const string fatigue = "fatigue";
    public const string monsterType = "monsterType";
    public const string hideState = "hideState";
    public const string isFobidSprint = "isFobidSprint";
    public const string fightID = "fightID";
    public const string visibleFlag = "visibleFlag";
    public const string isInHide = "isInHide";
    public const string isShowEffect = "isShowEffect";
    public const string rideMagicId = "rideMagicId";
    public const string plantCount = "plantCount";
    public const string plantTime = "plantTime";
    public const string collectState = "collectState";
    public const string vip = "vip";
    public const string recharge = "recharge";
    public const string danceId = "danceId";
    public const string itemId = "itemId";
    public const string createTime = "createTime";

    /// <summary>
    /// The properties for activities that last until something ends them, such as dancing or riding, and for the other
    /// players who take part.
    /// </summary>
    public static readonly string[] activities =
        [impart, emoji, danceId, collectState, jumpId, rideId, driverId, passengerId, passengerProfs, driverMagicalId];

    private const float FIXED_POINT = 0.0001f;

    /// <summary>Converts a number that is stored in ten-thousandths.</summary>
    public static float RealValue(float value) => value * FIXED_POINT;
}
