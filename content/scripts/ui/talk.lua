-- The window in which somebody talks to the hero: a low panel with a name, a text, and up to two answers.
local camera = require("play.camera")
local entities = require("entities")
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
-- The height of the panel in design units. Other parts of the interface use the room above it.
Talk.top = 152

-- The talk ends when the two are farther apart than this. The unit is a metre.
local MAX_DISTANCE = 4
-- Within this many seconds, the player can't have read the text. So a key was meant for something else.
local MIN_READING_TIME = 1
-- The degrees per second by which both turn to each other.
local TURN_SPEED = 300
local MAX_ANSWERS = 2
-- In the game, the number keys from 1 to this one use skills and start gestures.
local NUMBER_KEYS = 7

local function hasMaxLevel() return entities.getHero().level >= levels.MAX end

-- What people say, by the number of their model. Texts are keys of the module "texts". A line has these fields:
--   text          what is usually said
--   alternatives  texts that replace the usual one. The first one whose condition is true is used. If the condition returns a name, the
--                 text contains it. "onClose" is called at the end of the talk
-- The first line also has questions that the player can ask, and a farewell. A question has these fields:
--   text          what the player says
--   answer        the line that follows
--   request       a request that is sent to the server, or nil
--   isDone        returns whether the question is of no use any more, or nil
local TALKS = {
    [41] = {
        text = "odoGreets",
        alternatives = {
            { condition = target.isFighting, text = "odoWarns" },
            { condition = thieves.haveHeroGear, text = "odoPities" },
            { condition = quest.hasNews, text = "odoPraises", onClose = quest.finish },
            { condition = thieves.getCatcher, text = "odoHears", onClose = thieves.forgetNews },
            { condition = thieves.hasHeroCaughtOne, text = "odoAdmires", onClose = thieves.forgetNews },
            { condition = quest.isOver, text = "odoHonours" },
            { condition = riding.hasRidden, text = "odoRemembers" },
            { condition = riding.hasHorse, text = "odoReminds" },
        },
        questions = {
            { text = "odoRide", request = "lendHorse", isDone = riding.hasHorse, answer = { text = "odoLends" } },
            {
                text = "odoAsk",
                answer = {
                    text = "odoTells",
                    alternatives = {
                        { condition = hasMaxLevel, text = "odoBows" },
                        { condition = outfits.hasTrophy, text = "odoAdvises" },
                    },
                },
            },
        },
        farewell = "odoBye",
    },
}

-- Returns the text of a line as it is said now.
function Talk:chooseText(line)
    for _, alternative in ipairs(line.alternatives or {}) do
        local result = alternative.condition()
        if result then
            if alternative.onClose then self:onClose(alternative.onClose) end
            return texts[alternative.text]:format(result)
        end
    end
    return texts[line.text]
end

local function turnTo(entity, other)
    local isGradual = true
    Kestrun.KxLuaWrapper.FaceToPoint(entity.id, other.x, entity.y, other.z, isGradual, TURN_SPEED)
end

function Talk:onOpened(speaker)
    self.speaker, self.startTime = speaker, Engine.Time.RealNow
    turnTo(speaker, entities.getHero())
    turnTo(entities.getHero(), speaker)
    camera.showTalk(speaker)
    self:setText("panel/name", speaker.name)
    for number = 1, MAX_ANSWERS do
        self:onClick(("panel/answers/%d"):format(number), function() self:answer(number) end)
    end
    -- An attack by a foe ends the talk.
    self:onEvent(events.DAMAGE, function(attackerId, id)
        local attacker = entities.all[attackerId]
        if id == entities.heroId and attacker and target.isFoe(attacker) then self:close() end
    end)
    self.talk, self.askedQuestions = TALKS[speaker.model], {}
    self:say(self.talk)
    self:run(self.watchDistance)
end

-- Closes the window when the hero walks away.
function Talk:watchDistance()
    local hero, wasRunning = entities.getHero(), false
    repeat
        routines.wait()
        -- After a few steps, the hero turns to the speaker again.
        if wasRunning and hero.state == entities.STANDING then turnTo(hero, self.speaker) end
        wasRunning = hero.state == entities.RUNNING
    until entities.getHero() ~= hero or entities.getDistance(hero, self.speaker) >= MAX_DISTANCE
    self:close()
end

-- Shows a line, and the answers to it: the questions that are left, and then the farewell. There may be no room for the farewell yet.
function Talk:say(line)
    self.answers = {}
    for _, question in ipairs(self.talk.questions) do
        local isDone = self.askedQuestions[question] or question.isDone and question.isDone()
        if not isDone then table.insert(self.answers, question) end
    end
    table.insert(self.answers, { text = self.talk.farewell })

    self:setText("panel/text", self:chooseText(line))
    for number = 1, MAX_ANSWERS do
        local answer, part = self.answers[number], ("panel/answers/%d"):format(number)
        self:setVisible(part, answer ~= nil)
        if answer then self:setText(part .. "/label", texts[answer.text]) end
    end
end

-- Called when the player selects an answer. Only questions continue the talk.
function Talk:answer(number)
    local question = self.answers[number]
    if not question or not question.answer then
        self:close()
        return
    end
    self.askedQuestions[question] = true
    if question.request then server.request(question.request, { eid = self.speaker.id }) end
    self:say(question.answer)
end

-- Returns the number that the player has pressed in this frame, or nil. The result is 0 for the space bar, which has no use here. If a
-- control is selected, the space bar presses that instead.
local function findPressedNumber()
    local input, key = Engine.Input, Engine.Key
    for number = 1, NUMBER_KEYS do
        if input.GetKeyDown(key["D" .. number]) then return number end
    end
    local isUnusedSpace = input.GetKeyDown(key.Space) and IsNull(Engine.EventSystem.Current.Selected)
    return isUnusedSpace and 0 or nil
end

function Talk:hasJustOpened() return Engine.Time.RealNow <= self.startTime + MIN_READING_TIME end

-- Selects an answer by its number. In the game, these keys attack, so they are ignored until the player has noticed the window.
function Talk:answerByKey(number)
    if self.answers[number] and not self:hasJustOpened() then self:answer(number) else actions.refuse() end
end

function Talk:handleKeys()
    local input, key = Engine.Input, Engine.Key
    -- The player leaves by walking, or by mounting the horse that this talk may have been about.
    local isLeaving = keys.isMovePressed()
    if not isLeaving and input.GetKeyDown(key.R) then isLeaving = riding.toggle() end
    if isLeaving then
        self:close()
        return
    end

    if input.GetKeyDown(key.Enter) and self:hasJustOpened() then
        -- The player wanted to write a message, so the window below gets the key.
        self:close()
        window.step()
        return
    end

    -- The key that starts a talk also continues it.
    if input.GetKeyDown(key.E) then
        self:enter()
        return
    end
    local number = findPressedNumber()
    if number then self:answerByKey(number) else keys.step(self) end
end

-- Selects the first answer.
function Talk:enter() self:answer(1) end

function Talk:close()
    camera.showTalk(nil)
    window.close(self)
end

Talk.escape = Talk.close

return Talk
