-- What a blow has done, or something that heals: a number that pops out of whom it met, flies in a bow, and fades.
local entities = require("entities")
local caption = require("caption")
local design = require("design")
local events = require("events")
local visibility = require("visibility")
local strength = require("play.strength")
local tables = require("tables")
local texts = require("texts")

local wrapper = Kestrun.KxLuaWrapper
local OUTLINED = 1
local NUMBERS, WORDS = "Fonts/AveriaSerif-Bold.ttf", "Fonts/WRYH.ttf"

-- Seconds that it is seen, and when it begins to fade.
local LIFE, FADING = 0.95, 0.65
-- In units of the design and seconds: where it begins, above and beside, how fast it rises and goes aside, and how much it falls.
local START, BESIDE, RISE, ASIDE, FALL = 20, 8, 190, 40, 225
local PEAK = RISE ^ 2 / (4 * FALL)
-- What one blow does comes within so many seconds, and is one number.
local TOGETHER = 0.12
-- Numbers make room for one another, also those above others who stand there: each takes the way on which it covers the others for the
-- shortest time. It may begin at the usual place, or so many of its own widths beside and heights above it, and goes aside either way.
local WAYS = {}
for _, above in ipairs({ 0, 1, 2 }) do
    for _, beside in ipairs({ 0, 1, -1, 2, -2 }) do
        for _, side in ipairs({ 1, -1 }) do WAYS[#WAYS + 1] = { beside = beside, above = above, side = side } end
    end
end
-- Parts of a letter's size that each letter is wide, and a line high; and seconds from one look at a way to the next.
local WIDE, HIGH, STRIDE = 0.66, 0.9, 0.12
-- In units of the design: those over heads further away are never in the way. In a crowd only so many of the latest count.
local NEAR, MOST = 260, 8
-- Metres below his name, which stands above the picture, that the numbers come out of whoever guards a place: out of his chest.
local CHEST = 3.2
-- Until when it has which part of its size: small for a moment, then too large, then as it stays.
local POP = { { 0.04, 0.7 }, { 0.1, 1.2 }, { 0.15, 1.08 }, { LIFE, 1 } }
-- Shades from whole to gone, so that none has to be made while numbers fly.
local SHADES = 8

local function kind(size, color, line)
    local made = { size = size, line = Engine.Color(line[1], line[2], line[3], 1) }
    for shade = 0, SHADES do
        made[shade] = Engine.Color(color[1], color[2], color[3], 1 - shade / SHADES)
    end
    return made
end

local EMBER, MOSS, NIGHT = { 0.35, 0.15, 0.14 }, { 0.11, 0.25, 0.12 }, { 0.1, 0.14, 0.27 }
local BLOW = kind(34, { 1, 0.94, 0.8 }, EMBER)
-- What friends do is smaller.
local HELP = kind(23, { 0.95, 0.89, 0.76 }, EMBER)
local WORD = kind(20, { 0.8, 0.89, 1 }, NIGHT)
local MIGHTY = kind(42, { 1, 0.76, 0.33 }, EMBER)
local HEALTH = kind(30, { 0.77, 0.95, 0.58 }, MOSS)
-- By the client's number for what has happened: numbers, and words in their place.
local KINDS = {
    [2] = kind(32, { 1, 0.55, 0.46 }, EMBER),
    [3] = MIGHTY,
    [4] = texts.dodged,
    -- Nothing hurts him.
    [5] = texts.dodged,
    [6] = HEALTH,
    [13] = texts.blocked,
    [15] = MIGHTY,
}

local combatText = {}
local flying = {}
local side = 1

local function show(number, scale, shade)
    if number.scale == scale and number.shade == shade then return end
    number.scale, number.shade = scale, shade
    local look = number.kind
    wrapper.SetTextMeshProperties(number.id, number.text, look[shade], number.font,
        math.floor(look.size * scale * design.getWorldScale() + 0.5),
        look == WORD and Engine.FontStyle.Bold or Engine.FontStyle.Normal, OUTLINED, look.line, look.size / 13 * design.getWorldScale())
end

-- Where it is at some age, from the head of whom it belongs to, in units of the design.
local function reckon(number, age)
    return number.beside + number.side * (BESIDE + ASIDE * age), number.above + RISE * age - FALL * age * age
end

local function move(number, age)
    local pop = 1
    while age > POP[pop][1] do pop = pop + 1 end
    show(number, POP[pop][2], math.max(0, math.ceil((age - FADING) / (LIFE - FADING) * SHADES)))
    local scale, x, y = design.getWorldScale(), reckon(number, age)
    wrapper.SetHudMeshPixelOffset(number.id, x * scale, y * scale)
end

-- Each frame.
function combatText.step()
    local now = Engine.Time.RealNow
    for place = #flying, 1, -1 do
        local number = flying[place]
        if now - number.start < LIFE then
            move(number, now - number.start)
        else
            wrapper.DestroyHudMesh(number.id)
            table.remove(flying, place)
        end
    end
end

local function lower(entity) return entities.isGuardian(entity) and CHEST or 0 end

-- Where somebody's numbers come out, in units of the design; nil behind the camera, and for one who has no looks.
local function find(entity)
    local model = tables.row("model", entity.model)
    local x, y = visibility.getScreenPosition(entity, model and model.lifePos.Y - lower(entity))
    if model and x then return x * design.getWidth(), y * design.HEIGHT end
end

local function measure(number) return utf8.len(number.text) * number.kind.size * WIDE, number.kind.size * HIGH end

-- What flies near a number: how old it is, how far from the number's head its own one is, and how much room both need.
local function findNear(number, entity)
    local x, y = find(entity)
    local wide, high = measure(number)
    local near = {}
    for place = x and #flying or 0, 1, -1 do
        if #near == MOST then break end
        local other = flying[place]
        local owner, otherX, otherY = entities.all[other.target], x, y
        if owner ~= entity then otherX, otherY = find(owner) end
        if otherX and math.abs(otherX - x) < NEAR and math.abs(otherY - y) < NEAR then
            local otherWide, otherHigh = measure(other)
            near[#near + 1] = {
                number = other, age = number.start - other.start, x = otherX - x, y = otherY - y,
                wide = (wide + otherWide) / 2, high = (high + otherHigh) / 2,
            }
        end
    end
    return near
end

-- How many times a number would be seen to cover others, or at least so many.
local function countCovered(number, near, most)
    local covered = 0
    for _, other in ipairs(near) do
        for later = 0, LIFE - other.age, STRIDE do
            local x, y = reckon(number, later)
            local otherX, otherY = reckon(other.number, other.age + later)
            if math.abs(other.x + otherX - x) < other.wide and math.abs(other.y + otherY - y) < other.high then
                covered = covered + 1
                if covered >= most then return covered end
            end
        end
    end
    return covered
end

-- Gives a number the way with the most room, from so high above the head, and lower where it would leave the picture.
local function choose(number, entity, above)
    local near, wide, high = findNear(number, entity), measure(number)
    local best, least = WAYS[1], math.huge
    local _, head = find(entity)
    local highest = design.HEIGHT - (head or 0) - PEAK - high
    local function take(way)
        number.beside, number.above, number.side = way.beside * wide, math.min(above + way.above * high, highest), way.side * side
    end
    for _, way in ipairs(WAYS) do
        take(way)
        local covered = countCovered(number, near, least)
        if covered < least then best, least = way, covered end
        if least == 0 then break end
    end
    take(best)
    side = -number.side
end

local function throw(target, look, text, font)
    local entity = entities.all[target]
    -- What is told of somebody who has gone, or is yet to come, would stay behind with nobody to take it along.
    if not entity then return end
    local number = {
        id = caption.create("blow", target),
        target = target, start = Engine.Time.RealNow, kind = look, text = text, font = Kestrun.KxLuaHelper.LoadResource(font, Engine.Font),
    }
    -- A sign may hang there, up to so many units above him.
    choose(number, entity, entity.crowned or START)
    wrapper.SetHudMeshAnchorOffset(number.id, 0, -lower(entity))
    flying[#flying + 1] = number
    move(number, 0)
    return number
end

-- Somebody has lost so much life.
local function count(hitter, target, look, amount)
    local last = flying[#flying]
    if last and last.hitter == hitter and last.target == target and last.kind == look and
        Engine.Time.RealNow < last.start + TOGETHER then
        last.amount = last.amount + amount
        last.text, last.shade = tostring(last.amount), nil
        return
    end
    local number = throw(target, look, tostring(amount), NUMBERS)
    if number then number.hitter, number.amount = hitter, amount end
end

-- A word flies like a number.
function combatText.showWord(target, word) throw(target, WORD, word, WORDS) end

-- Somebody has got back so much life.
function combatText.showHealing(target, life) throw(target, HEALTH, "+" .. life, NUMBERS) end

events.listen(events.DAMAGE, function(hitter, target, amount, what)
    local look = KINDS[what] or (hitter == entities.heroId or target == entities.heroId) and BLOW or HELP
    if type(look) == "string" then
        combatText.showWord(target, look)
    else
        count(hitter, target, look, math.abs(amount) + strength.getExtraDamage(hitter, target, amount))
    end
end)

-- What hangs above somebody ends with him, and makes room for his name when he comes, who may have been struck before.
local function forget(id)
    for place = #flying, 1, -1 do
        if flying[place].target == id then table.remove(flying, place) end
    end
end

events.listen(events.ENTITY_ADDED, forget)
events.listen(events.ENTITY_REMOVED, forget)

return combatText
