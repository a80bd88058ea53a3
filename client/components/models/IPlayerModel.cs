namespace Kestrun.Com;

/// <summary>The model of a character that can wear items and ride.</summary>
public interface IPlayerModel : IModel, IDressable
{
    /// <summary>True if all clothes, the mount and the passengers have been loaded.</summary>
    bool isDressed { get; }
    /// <summary>Stops waiting for a part of the clothes that can't be loaded.</summary>
    void SkipMissingFile(string path);

    void Ride(string? path);
    void UnRide();
    /// <summary>Always shows the ornaments of the mount, whatever the quality settings say.</summary>
    void SetAlwaysEffect();

    /// <param name="modelId">The model of the passenger, or 0 for none.</param>
    /// <param name="index">The index of the seat, from 0.</param>
    void MoreRideMount(int modelId, int index);
    void DeleteMoreMountModel();
    /// <summary>Returns the passenger's model, whose clothes can then be changed. Null if the seat is free.</summary>
    IDressable? GetPassenger(int index);
    /// <summary>Returns whether the passenger's model on this seat is still loading.</summary>
    bool IsPassengerLoading(int index);
}
