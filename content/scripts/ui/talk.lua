-- Somebody speaks with the hero: a strip of parchment below, his name in gold, and two answers at most.
local beings = require("beings")
local camera = require("play.camera")
local looks = require("looks")
local riding = require("play.riding")
local routines = require("routines")
local server = require("server")
local texts = require("texts")
local window = require("window")

local Talk = window.kind("UI/Windows/talk.prefab")

-- Who is farther away than this, in metres, has ended the talk.
local APART = 4
-- Degrees a second by which the two turn to each other.
local TURN = 300

-- What people say, by their model: a text, and answers with what follows from them. An answer may also "ask" the server for
-- something, and is left out once the hero has it. Who has beaten the Old Cairn hears the text "toVictor".
local BYE = { text = "odoBye" }
local LINES = {
    [41] = { text = "odoGreets", toVictor = "odoPraises", answers = {
        { text = "odoRide", ask = "lendHorse", has = riding.hasHorse, next = { text = "odoLends", answers = { BYE } } },
        { text = "odoAsk", next = { text = "odoTells", toVictor = "odoAdvises", answers = { BYE } } },
        BYE,
    } },
}

local function face(being, other)
    Kestrun.KxLuaWrapper.FaceToPoint(being.id, other.x, being.y, other.z, true, TURN)
end

function Talk:opened(being)
    self.being = being
    face(being, beings.hero())
    face(beings.hero(), being)
    camera.meet(being)
    self:write("panel/name", being.name)
    for number = 1, 2 do self:click(("panel/answers/%d"):format(number), function() self:answer(number) end) end
    self:say(LINES[being.model])
    self:run(function()
        repeat routines.wait() until not beings.hero() or beings.distance(beings.hero(), being) >= APART
        self:close()
    end)
end

function Talk:say(line)
    self.answers = {}
    for _, answer in ipairs(line.answers) do
        if not answer.has or not answer.has() then table.insert(self.answers, answer) end
    end
    self:write("panel/text", texts[line.toVictor and looks.hasTrophy() and line.toVictor or line.text])
    for number = 1, 2 do
        local answer, part = self.answers[number], ("panel/answers/%d"):format(number)
        self:show(part, answer ~= nil)
        if answer then self:write(part .. "/label", texts[answer.text]) end
    end
end

function Talk:answer(number)
    local answer = self.answers[number]
    if answer and answer.ask then server.ask(answer.ask, { eid = self.being.id }) end
    if answer and answer.next then self:say(answer.next) else self:close() end
end

-- The first answer.
function Talk:enter() self:answer(1) end

function Talk:close()
    camera.meet(nil)
    window.close(self)
end

Talk.escape = Talk.close

return Talk
