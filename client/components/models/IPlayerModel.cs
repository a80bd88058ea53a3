namespace Kestrun.Com;

/// <summary>The model of somebody who wears things and rides.</summary>
public interface IPlayerModel : IModel, IWearer
{
    /// <summary>Nothing is missing of what the figure is to wear and to ride, nor of whoever rides along.</summary>
    bool isDressed { get; }
    /// <summary>What he or a guest was to wear can't be loaded.</summary>
    void GiveUp(string path);

    void Ride(string? path);
    void UnRide();
    /// <summary>The mount's ornaments don't depend on the picture's quality.</summary>
    void SetAlwaysEffect();

    /// <param name="modelId">Of the passenger; 0 for none.</param>
    /// <param name="index">Of the seat, from 0.</param>
    void MoreRideMount(int modelId, int index);
    void DeleteMoreMountModel();
    /// <summary>Who sits there, to be dressed; null for nobody.</summary>
    IWearer? GetPassenger(int index);
    /// <summary>Somebody is to sit there who can't be seen yet.</summary>
    bool IsAwaited(int index);
}
