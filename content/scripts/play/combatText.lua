-- Damage, healing and words that fly up from an entity in a curve and fade.
--
--     combatText.showHealing(id, 25)
--     combatText.showWord(id, texts.missed)
--
-- Damage is shown without a call.
local entities = require("entities")
local caption = require("caption")
local design = require("design")
local events = require("events")
local visibility = require("visibility")
local strength = require("play.strength")
local tables = require("tables")
local texts = require("texts")

local wrapper = Kestrun.KxLuaWrapper
-- The client's number for letters with an outline.
local OUTLINED = 1
local NUMBER_FONT, WORD_FONT = "Fonts/AveriaSerif-Bold.ttf", "Fonts/WRYH.ttf"

-- Seconds until a text disappears, and until it begins to fade.
local DURATION, FADE_START = 0.95, 0.65
-- The path in units of the design: the start above and beside the entity's head, the speeds upwards and to the side per
-- second, and how much the text falls.
local START_HEIGHT, START_SIDE, RISE_SPEED, SIDE_SPEED, GRAVITY = 20, 8, 190, 40, 225
local PEAK_HEIGHT = RISE_SPEED ^ 2 / (4 * GRAVITY)
-- Damage of the same attacker within so many seconds is added up.
local SUM_TIME = 0.12
-- Texts avoid each other, also those of different entities. Each one takes the path on which it covers others for the
-- shortest time. A path begins some text widths beside the normal start and some text heights above it, and leads to
-- one of the two sides.
local PATHS = {}
for _, above in ipairs({ 0, 1, 2 }) do
    for _, beside in ipairs({ 0, 1, -1, 2, -2 }) do
        for _, side in ipairs({ 1, -1 }) do PATHS[#PATHS + 1] = { beside = beside, above = above, side = side } end
    end
end
-- The width of a letter and the height of a line, as parts of the font size.
local LETTER_WIDTH, LINE_HEIGHT = 0.66, 0.9
-- Seconds between the moments at which two paths are compared.
local TIME_STEP = 0.12
-- Only texts within this distance of each other are compared, in units of the design, and only the latest ones.
local MAX_COMPARED_DISTANCE, MAX_COMPARED = 260, 8
-- Metres from a guardian's name, which is above the view, down to its chest, where its damage begins.
local GUARDIAN_CHEST = 3.2
-- A text changes its size at first. Each row has the time until which it applies, and the factor.
local SIZES = { { 0.04, 0.7 }, { 0.1, 1.2 }, { 0.15, 1.08 }, { DURATION, 1 } }
-- The font size divided by this is the width of the outline.
local FONT_SIZE_PER_OUTLINE = 13
-- How many steps a text takes to fade. Each one has its own colour, so no colours must be created in each frame.
local FADE_STEPS = 8

-- Creates a style with a font size and colours. The indices from 0 to FADE_STEPS have the colours of the letters.
local function createStyle(size, color, outline)
    local style = { size = size, outline = Engine.Color(outline[1], outline[2], outline[3], 1) }
    for step = 0, FADE_STEPS do
        style[step] = Engine.Color(color[1], color[2], color[3], 1 - step / FADE_STEPS)
    end
    return style
end

local DARK_RED, DARK_GREEN, DARK_BLUE = { 0.35, 0.15, 0.14 }, { 0.11, 0.25, 0.12 }, { 0.1, 0.14, 0.27 }
-- Damage that the hero causes, and damage between others.
local DAMAGE = createStyle(34, { 1, 0.94, 0.8 }, DARK_RED)
local OTHERS_DAMAGE = createStyle(23, { 0.95, 0.89, 0.76 }, DARK_RED)
local CRITICAL = createStyle(42, { 1, 0.76, 0.33 }, DARK_RED)
-- Damage to the hero.
local HERO_HURT = createStyle(32, { 1, 0.55, 0.46 }, DARK_RED)
local HEALING = createStyle(30, { 0.77, 0.95, 0.58 }, DARK_GREEN)
local WORD = createStyle(20, { 0.8, 0.89, 1 }, DARK_BLUE)
-- What the client's types of damage look like: a style for the number, or a word instead of the number. Other types are
-- normal damage.
local TYPES = {
    [2] = HERO_HURT,
    [3] = CRITICAL,
    [4] = texts.dodged,
    -- The entity is invulnerable.
    [5] = texts.dodged,
    [6] = HEALING,
    [13] = texts.blocked,
    [15] = CRITICAL,
}

local combatText = {}
-- The texts that are flying, the oldest first.
local flying = {}
-- To which side the next text flies, if there is room: 1 or -1.
local nextSide = 1

local function setLook(text, scale, fadeStep)
    if text.scale == scale and text.fadeStep == fadeStep then return end
    text.scale, text.fadeStep = scale, fadeStep
    local style = text.style
    local fontSize = math.floor(style.size * scale * design.getWorldScale() + 0.5)
    local fontStyle = style == WORD and Engine.FontStyle.Bold or Engine.FontStyle.Normal
    local outlineSize = style.size / FONT_SIZE_PER_OUTLINE * design.getWorldScale()
    wrapper.SetTextMeshProperties(text.id, text.value, style[fadeStep], text.font, fontSize, fontStyle,
        OUTLINED, style.outline, outlineSize)
end

-- Returns the position of a text at an age in seconds. It is relative to the entity's head, in units of the design.
local function getOffset(text, age)
    return text.beside + text.side * (START_SIDE + SIDE_SPEED * age), text.above + RISE_SPEED * age - GRAVITY * age * age
end

local function move(text, age)
    local size = 1
    while age > SIZES[size][1] do size = size + 1 end
    setLook(text, SIZES[size][2], math.max(0, math.ceil((age - FADE_START) / (DURATION - FADE_START) * FADE_STEPS)))
    local scale, x, y = design.getWorldScale(), getOffset(text, age)
    wrapper.SetHudMeshPixelOffset(text.id, x * scale, y * scale)
end

-- Runs in each frame.
function combatText.step()
    local now = Engine.Time.RealNow
    for index = #flying, 1, -1 do
        local text = flying[index]
        if now - text.startTime < DURATION then
            move(text, now - text.startTime)
        else
            wrapper.DestroyHudMesh(text.id)
            table.remove(flying, index)
        end
    end
end

-- Returns how many metres below its name an entity's texts begin.
local function getDepth(entity) return entities.isGuardian(entity) and GUARDIAN_CHEST or 0 end

-- Returns the position on the screen where an entity's texts begin, in units of the design. Returns nil if it is behind
-- the camera, or if the entity has no model.
local function getScreenStart(entity)
    local model = tables.row("model", entity.model)
    if not model then return nil end
    local x, y = visibility.getScreenPosition(entity, model.lifePos.Y - getDepth(entity))
    if x then return x * design.getWidth(), y * design.HEIGHT end
end

local function getSize(text)
    return utf8.len(text.value) * text.style.size * LETTER_WIDTH, text.style.size * LINE_HEIGHT
end

-- Returns the flying texts near a new one: each "text", its "age", the distance between the two entities' heads (x, y),
-- and within which distance the two texts cover each other (width, height).
local function findNearTexts(newText, entity)
    local near = {}
    local x, y = getScreenStart(entity)
    if not x then return near end
    local width, height = getSize(newText)
    for index = #flying, 1, -1 do
        if #near == MAX_COMPARED then break end
        local text = flying[index]
        local owner, ownerX, ownerY = entities.all[text.entityId], x, y
        if owner ~= entity then ownerX, ownerY = getScreenStart(owner) end
        local isNear = ownerX
            and math.abs(ownerX - x) < MAX_COMPARED_DISTANCE and math.abs(ownerY - y) < MAX_COMPARED_DISTANCE
        if isNear then
            local otherWidth, otherHeight = getSize(text)
            near[#near + 1] = {
                text = text, age = newText.startTime - text.startTime, x = ownerX - x, y = ownerY - y,
                width = (width + otherWidth) / 2, height = (height + otherHeight) / 2,
            }
        end
    end
    return near
end

-- Counts the moments at which a new text would cover others. Stops at the maximum.
local function countCovered(newText, near, max)
    local count = 0
    for _, other in ipairs(near) do
        for time = 0, DURATION - other.age, TIME_STEP do
            local x, y = getOffset(newText, time)
            local otherX, otherY = getOffset(other.text, other.age + time)
            if math.abs(other.x + otherX - x) < other.width and math.abs(other.y + otherY - y) < other.height then
                count = count + 1
                if count >= max then return count end
            end
        end
    end
    return count
end

local function setPath(text, path, startHeight, maxHeight)
    local width, height = getSize(text)
    text.beside = path.beside * width
    text.above = math.min(startHeight + path.above * height, maxHeight)
    text.side = path.side * nextSide
end

-- Gives a new text the path on which it covers the fewest others. The path begins lower if the text would leave the
-- screen otherwise.
local function choosePath(text, entity, startHeight)
    local near = findNearTexts(text, entity)
    local _, height = getSize(text)
    local _, headY = getScreenStart(entity)
    local maxHeight = design.HEIGHT - (headY or 0) - PEAK_HEIGHT - height

    local best, minCovered = PATHS[1], math.huge
    for _, path in ipairs(PATHS) do
        setPath(text, path, startHeight, maxHeight)
        local covered = countCovered(text, near, minCovered)
        if covered < minCovered then best, minCovered = path, covered end
        if minCovered == 0 then break end
    end
    setPath(text, best, startHeight, maxHeight)
    nextSide = -text.side
end

-- Returns the new text, or nil if there is no such entity.
local function show(entityId, style, value, font)
    local entity = entities.all[entityId]
    if not entity then return nil end
    -- The client doesn't move or hide texts of this kind.
    local textId = caption.create("blow", entityId)
    local text = {
        id = textId, entityId = entityId, startTime = Engine.Time.RealNow,
        style = style, value = value, font = Kestrun.KxLuaHelper.LoadResource(font, Engine.Font),
    }
    -- A thief has a sign above its head, see "play.thieves". The text begins above that.
    choosePath(text, entity, entity.signHeight or START_HEIGHT)
    wrapper.SetHudMeshAnchorOffset(text.id, 0, -getDepth(entity))
    flying[#flying + 1] = text
    move(text, 0)
    return text
end

-- Shows damage, or adds it to the latest text.
local function showDamage(attackerId, entityId, style, amount)
    local last = flying[#flying]
    local isSameAttack = last and last.attackerId == attackerId and last.entityId == entityId and last.style == style
    if isSameAttack and Engine.Time.RealNow < last.startTime + SUM_TIME then
        last.amount = last.amount + amount
        -- Without a fade step, the next frame updates the text.
        last.value, last.fadeStep = tostring(last.amount), nil
        return
    end
    local text = show(entityId, style, tostring(amount), NUMBER_FONT)
    if text then text.attackerId, text.amount = attackerId, amount end
end

function combatText.showWord(entityId, word) show(entityId, WORD, word, WORD_FONT) end

function combatText.showHealing(entityId, amount) show(entityId, HEALING, "+" .. amount, NUMBER_FONT) end

events.listen(events.DAMAGE, function(attackerId, entityId, amount, damageType)
    local look = TYPES[damageType]
    if type(look) == "string" then
        combatText.showWord(entityId, look)
        return
    end
    if not look then
        local isHeroInvolved = attackerId == entities.heroId or entityId == entities.heroId
        look = isHeroInvolved and DAMAGE or OTHERS_DAMAGE
    end
    showDamage(attackerId, entityId, look, math.abs(amount) + strength.getExtraDamage(attackerId, entityId, amount))
end)

-- The client removes the texts above an entity together with it, and before a new entity with the same ID appears.
local function forgetTexts(entityId)
    for index = #flying, 1, -1 do
        if flying[index].entityId == entityId then table.remove(flying, index) end
    end
end

events.listen(events.ENTITY_ADDED, forgetTexts)
events.listen(events.ENTITY_REMOVED, forgetTexts)

return combatText
