-- The whole picture of the world, without the windows.
local screenEffect = {}

-- From 0, which leaves all colour, to 1, which leaves none.
function screenEffect.setGrey(part)
    local effect = Kestrun.Game.EffectMgr.Current.screenEffect
    -- While the place changes there is none.
    if not effect then return end
    if part > 0 then
        effect:EnableGrayScale(part, false)
    else
        effect:DisableImageEffect()
        effect:EnableImageEffectCover(false)
    end
end

-- Another effect, such as the blur of a heavy blow, may have taken its place.
function screenEffect.isGrey()
    local effect = Kestrun.Game.EffectMgr.Current.screenEffect
    return effect ~= nil and effect.CurType == Kestrun.Effect.ScreenEffectType.GrayScale
end

return screenEffect
