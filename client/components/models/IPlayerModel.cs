namespace Kestrun.Com;

/// <summary>The model of somebody who wears things and rides.</summary>
public interface IPlayerModel : IModel
{
    /// <param name="part">One of the names in <see cref="Part"/>.</param>
    /// <param name="path">A template with one skinned mesh.</param>
    void ChangePart(string part, string? path);
    /// <summary>Back to what the model itself has there.</summary>
    void RevertPart(string part);
    void Ride(string? path);
    void UnRide();
    /// <summary>The mount's ornaments don't depend on the picture's quality.</summary>
    void SetAlwaysEffect();

    /// <param name="modelId">Of the passenger; 0 for none.</param>
    /// <param name="index">Of the seat, from 0.</param>
    void MoreRideMount(int modelId, int index);
    void DeleteMoreMountModel();
}
