-- Removes the colours of the world while the player's hero is defeated. Windows keep theirs.
local screenEffect = {}

-- Sets how grey the world is, from 0 for all colours to 1 for none.
function screenEffect.setGrey(amount)
    local effect = Kestrun.Game.EffectMgr.Current.screenEffect
    -- There is no effect while the scene changes.
    if not effect then return end
    if amount > 0 then
        effect:EnableGrayScale(amount, false)
    else
        effect:DisableImageEffect()
        effect:EnableImageEffectCover(false)
    end
end

-- Returns whether the world is grey. Another effect, such as the blur of a heavy hit, can end this.
function screenEffect.isGrey()
    local effect = Kestrun.Game.EffectMgr.Current.screenEffect
    return effect ~= nil and effect.CurType == Kestrun.Effect.ScreenEffectType.GrayScale
end

return screenEffect
