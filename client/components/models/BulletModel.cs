namespace Kestrun.Com;

/// <summary>The model of a bullet, whose particles and clips run as long as it flies.</summary>
public sealed class BulletModel : KxModel;
