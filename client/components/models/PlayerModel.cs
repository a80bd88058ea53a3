namespace Kestrun.Com;

/// <summary>The model of somebody who wears things and rides: all his parts are drawn as one mesh.</summary>
public sealed class PlayerModel : KxModel, IPlayerModel
{
    public void ChangePart(string part, string? path) => throw new NotImplementedException();
    public void RevertPart(string part) => throw new NotImplementedException();
    public void Ride(string? path) => throw new NotImplementedException();
    public void UnRide() => throw new NotImplementedException();
    public void SetAlwaysEffect() => throw new NotImplementedException();
    public void MoreRideMount(int modelId, int index) => throw new NotImplementedException();
    public void DeleteMoreMountModel() => throw new NotImplementedException();
}
