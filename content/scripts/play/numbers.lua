-- What a blow has done, or something that heals: a number that pops out of whom it met, flies in a bow, and fades.
local beings = require("beings")
local design = require("design")
local events = require("events")
local sight = require("sight")
local strength = require("play.strength")
local texts = require("texts")

local wrapper = Kestrun.KxLuaWrapper
local TEXT, OUTLINED = 0, 1
local NUMBERS, WORDS = "Fonts/AveriaSerif-Bold.ttf", "Fonts/WRYH.ttf"

-- Seconds that it is seen, and when it begins to fade.
local LIFE, FADING = 0.95, 0.65
-- In units of the design and seconds: where it begins, above and beside, how fast it rises and goes aside, and how much it falls.
local START, BESIDE, RISE, ASIDE, FALL = 20, 8, 190, 40, 225
-- What one blow does comes within so many seconds, and is one number.
local TOGETHER = 0.12
-- Numbers make room for one another, also those above others who stand there: each needs so much, and begins at the first of these
-- places, beside and above the usual one, that is free.
local WIDE, HIGH = 46, 30
local PLACES = {}
for _, above in ipairs({ 0, 1, 2 }) do
    for _, beside in ipairs({ 0, 1, -1, 2, -2 }) do PLACES[#PLACES + 1] = { x = beside * WIDE, y = above * HIGH } end
end
-- Metres below the head of whoever guards a place, whose name stands above the picture: a number comes out of his chest. How high that
-- is, and all others' heads.
local CHEST, BREAST, HEAD = 3.2, 2.6, 1.8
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
    [6] = HEALTH,
    [13] = texts.blocked,
    [15] = MIGHTY,
}

local numbers = {}
local flying = {}
local side = 1

local function show(number, scale, shade)
    if number.scale == scale and number.shade == shade then return end
    number.scale, number.shade = scale, shade
    local look = number.kind
    wrapper.SetTextMeshProperties(number.id, number.text, look[shade], number.font, math.floor(look.size * scale * design.scale() + 0.5),
        look == WORD and Engine.FontStyle.Bold or Engine.FontStyle.Normal, OUTLINED, look.line, look.size / 13 * design.scale())
end

local function move(number, age)
    local pop = 1
    while age > POP[pop][1] do pop = pop + 1 end
    show(number, POP[pop][2], math.max(0, math.ceil((age - FADING) / (LIFE - FADING) * SHADES)))
    local scale = design.scale()
    wrapper.SetHudMeshPixelOffset(number.id, (number.beside + number.side * (BESIDE + ASIDE * age)) * scale,
        (number.above + RISE * age - FALL * age * age) * scale)
end

-- Each frame.
function numbers.step()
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

-- Where somebody's numbers come out, in units of the design.
local function find(being)
    local x, y = sight.find(being, beings.isGuardian(being) and BREAST or HEAD)
    if x then return x * design.width(), y * design.HIGH end
end

-- How long what flies already would cover a number that begins in a place, in seconds.
local function crowding(x, y, now)
    local covered = 0
    for _, other in ipairs(flying) do
        if other.x and math.abs(other.x - x) < WIDE and math.abs(other.y - y) < HIGH then
            covered = math.max(covered, other.start + LIFE - now)
        end
    end
    return covered
end

-- The place with the most room, and how crowded it is.
local function choose(x, y, now)
    local best, least = PLACES[1], math.huge
    for _, place in ipairs(PLACES) do
        local covered = crowding(x + place.x, y + place.y, now)
        if covered < least then best, least = place, covered end
        if least == 0 then break end
    end
    return best
end

local function throw(target, look, text, font)
    local being = beings.all[target]
    -- What is told of somebody who has gone, or is yet to come, would stay behind with nobody to take it along.
    if not being then return end
    local now, x, y = Engine.Time.RealNow, find(being)
    -- A sign may hang there, up to so many units above him.
    local above, place = being.crowned or START, PLACES[1]
    if x then place = choose(x, y + above, now) end
    side = place.x == 0 and -side or place.x > 0 and 1 or -1
    local number = {
        id = wrapper.CreateEntityHudMesh("blow", target, TEXT, Engine.TextAlign.LowerCenter),
        target = target, start = now, side = side, kind = look, text = text, beside = place.x, above = above + place.y,
        x = x and x + place.x, y = x and y + above + place.y, font = Kestrun.KxLuaHelper.LoadResource(font, Engine.Font),
    }
    wrapper.SetHudMeshAnchorOffset(number.id, 0, beings.isGuardian(being) and -CHEST or 0)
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
function numbers.say(target, word) throw(target, WORD, word, WORDS) end

-- Somebody has got back so much life.
function numbers.heal(target, life) throw(target, HEALTH, "+" .. life, NUMBERS) end

events.listen(events.DAMAGE, function(hitter, target, amount, what)
    local look = KINDS[what] or (hitter == beings.heroId or target == beings.heroId) and BLOW or HELP
    if type(look) == "string" then
        numbers.say(target, look)
    else
        count(hitter, target, look, math.abs(amount) + strength.extra(hitter, target, amount))
    end
end)

-- What hangs above somebody ends with him, and makes room for his name when he comes, who may have been struck before.
local function forget(id)
    for place = #flying, 1, -1 do
        if flying[place].target == id then table.remove(flying, place) end
    end
end

events.listen(events.BEING_CAME, forget)
events.listen(events.BEING_WENT, forget)

return numbers
