-- Somebody speaks with the hero: a strip of parchment below, his name in gold, and two answers at most.
local entities = require("entities")
local camera = require("play.camera")
local events = require("events")
local keys = require("keys")
local levels = require("levels")
local outfits = require("outfits")
local actions = require("play.actions")
local quest = require("play.quest")
local riding = require("play.riding")
local routines = require("routines")
local server = require("server")
local target = require("play.target")
local texts = require("texts")
local thieves = require("play.thieves")
local window = require("window")

local Talk = window.kind("UI/Windows/talk.prefab")
-- How high it reaches, in units of the design: there is room above it.
Talk.top = 152

-- Who is farther away than this, in metres, has ended the talk.
local APART = 4
-- Seconds within which nobody has read what is said. Who presses Enter then was about to write a message.
local READING = 1
-- Degrees a second by which the two turn to each other.
local TURN = 300

local function isMaster() return entities.getHero().level >= levels.MAX end

-- What people say, by their model: a greeting, questions with what they answer, and the farewell. A question may also "ask" the
-- server for something, and is left out once the hero has it, or has asked. Of what has happened since, "news" has the texts that take
-- the usual one's place: the first one that is true, which may be somebody's name for the text, and what follows the talk.
local LINES = {
    [41] = { text = "odoGreets", bye = "odoBye", news = {
        { target.isFighting, "odoWarns" },
        { thieves.haveHeroItems, "odoPities" },
        { quest.hasNews, "odoPraises", quest.finish },
        { thieves.getCatcher, "odoHears", thieves.forgetNews },
        { thieves.hasHeroCaughtOne, "odoAdmires", thieves.forgetNews },
        { quest.isOver, "odoHonours" },
        { riding.hasRidden, "odoRemembers" },
        { riding.hasHorse, "odoReminds" },
    }, questions = {
        { text = "odoRide", ask = "lendHorse", has = riding.hasHorse, answer = { text = "odoLends" } },
        { text = "odoAsk", answer = { text = "odoTells", news = { { isMaster, "odoBows" }, { outfits.hasTrophy, "odoAdvises" } } } },
    } },
}

function Talk:wordsOf(line)
    for _, news in ipairs(line.news or {}) do
        local fact = news[1]()
        if fact then
            if news[3] then self:atEnd(news[3]) end
            return texts[news[2]]:format(fact)
        end
    end
    return texts[line.text]
end

local function face(entity, other)
    Kestrun.KxLuaWrapper.FaceToPoint(entity.id, other.x, entity.y, other.z, true, TURN)
end

function Talk:opened(entity)
    self.entity, self.began = entity, Engine.Time.RealNow
    face(entity, entities.getHero())
    face(entities.getHero(), entity)
    camera.showTalk(entity)
    self:write("panel/name", entity.name)
    for number = 1, 2 do self:click(("panel/answers/%d"):format(number), function() self:answer(number) end) end
    -- Nobody talks on while he is beaten.
    self:on(events.DAMAGE, function(hitter, id)
        if id == entities.heroId and entities.all[hitter] and target.isFoe(entities.all[hitter]) then self:close() end
    end)
    self.lines, self.asked = LINES[entity.model], {}
    self:say(self.lines)
    self:run(function()
        local own, isGoing = entities.getHero(), false
        repeat
            routines.wait()
            -- He may have stepped aside.
            if isGoing and own.state == entities.STANDING then face(own, entity) end
            isGoing = own.state == entities.RUNNING
        until entities.getHero() ~= own or entities.getDistance(own, entity) >= APART
        self:close()
    end)
end

-- What the player can still ask follows, and then the farewell, for which there may be no room yet.
function Talk:say(line)
    self.answers = {}
    for _, question in ipairs(self.lines.questions) do
        if not self.asked[question] and not (question.has and question.has()) then table.insert(self.answers, question) end
    end
    table.insert(self.answers, { text = self.lines.bye })
    self:write("panel/text", self:wordsOf(line))
    for number = 1, 2 do
        local answer, part = self.answers[number], ("panel/answers/%d"):format(number)
        self:show(part, answer ~= nil)
        if answer then self:write(part .. "/label", texts[answer.text]) end
    end
end

function Talk:answer(number)
    local chosen = self.answers[number]
    if not chosen or not chosen.answer then return self:close() end
    self.asked[chosen] = true
    if chosen.ask then server.request(chosen.ask, { eid = self.entity.id }) end
    self:say(chosen.answer)
end

-- The number that the player presses; nil for none, and 0 for what he has no use for here.
local function findNumber()
    local input, key = Engine.Input, Engine.Key
    for number = 1, 7 do
        if input.GetKeyDown(key["D" .. number]) then return number end
    end
    return input.GetKeyDown(key.Space) and IsNull(Engine.EventSystem.Current.Selected) and 0 or nil
end

-- Answers by their numbers, which strike elsewhere: not before he has seen that somebody talks.
function Talk:choose(number)
    if self.answers[number] and Engine.Time.RealNow > self.began + READING then self:answer(number) else actions.refuse() end
end

-- Whoever walks off ends it, or mounts the horse of which he has just been told. The key that began it goes on with it.
function Talk:hearKeys()
    if keys.isMovePressed() or Engine.Input.GetKeyDown(Engine.Key.R) and riding.toggle() then
        self:close()
    elseif Engine.Input.GetKeyDown(Engine.Key.Enter) and Engine.Time.RealNow < self.began + READING then
        self:close()
        -- What lies below hears it in its place.
        window.step()
    elseif Engine.Input.GetKeyDown(Engine.Key.E) then
        self:enter()
    elseif findNumber() then
        self:choose(findNumber())
    else
        keys.step(self)
    end
end

-- The first answer.
function Talk:enter() self:answer(1) end

function Talk:close()
    camera.showTalk(nil)
    window.close(self)
end

Talk.escape = Talk.close

return Talk
