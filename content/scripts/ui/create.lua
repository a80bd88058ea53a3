-- A new hero: a calling and a name. "back" follows when the player changes his mind.
local callings = require("callings")
local entering = require("ui.enterGame")
local events = require("events")
local heroes = require("heroes")
local server = require("server")
local session = require("session")
local stage = require("ui.stage")
local texts = require("texts")
local window = require("window")

local LONGEST = 14
-- What the server would say of a name that another player has taken.
local NAME_TAKEN = 302
local NEW_NAME = "Tester"

local Create = window.kind("UI/Windows/create.prefab")

function Create:opened(back)
    self.back = back
    self.name = self:part("panel/name", Engine.InputField)
    self:listen(self.name.Changed, function() self:complain("") end)
    for _, calling in ipairs(callings) do
        local toggle = self:part("panel/" .. calling.name, Engine.Toggle)
        self:listen(toggle.Changed, function(isOn)
            if isOn then self:choose(calling) end
        end)
    end
    self:part("panel/" .. callings[1].name, Engine.Toggle).IsOn = true

    stage.turnBy(self, "turn")
    self:click("back", self.escape)
    self:click("panel/create", self.enter)
    entering.listen(self)
    self:on(events.ENTER_REFUSED, function(code)
        if code == NAME_TAKEN then self:seek() end
    end)
    self.name:Focus()
    if session.isTestCase() then
        -- Others may do the same on this server, with accounts of their own.
        local account = Kestrun.KxLuaHelper.GetConnectParam().user or ""
        self.name.Value = account == "" and NEW_NAME or account:sub(1, 1):upper() .. account:sub(2, LONGEST)
        self:enter()
    end
end

-- The next calling, and after the last one the first.
function Create:walk(way)
    for place, calling in ipairs(callings) do
        if calling == self.calling then
            self:part("panel/" .. callings[(place - 1 + way) % #callings + 1].name, Engine.Toggle).IsOn = true
            return
        end
    end
end

function Create:choose(calling)
    self.calling = calling
    self:write("panel/story", texts[calling.story])
    stage.show(calling.prof)
end

-- What keeps a text from being a name; nil for one that is. The server wants words of letters and digits, and marks only within
-- them, or a full stop behind. All bytes of other letters than the Latin ones are above 127.
local function findFault(text)
    if text == "" then return texts.nameMissing end
    if (utf8.len(text) or math.huge) > LONGEST then return texts.roleNameRule end
    local sign = text:match("[^%w\128-\255 '.%-]")
    if sign then return texts.nameSign:format(sign) end
    local words = (" %s "):format(text:gsub("%. ", " "))
    local mark = words:match("[ '.%-](['.%-])") or words:match("(['.%-])[ '.%-]")
    return mark and texts.nameMark:format(mark)
end

function Create:enter()
    local name = self.name.Value:gsub("%s+", " "):match("^ ?(.-) ?$")
    local fault = findFault(name)
    if fault then
        self:complain(fault)
        self.name:Focus()
    elseif heroes.exists(name) then
        -- The client would take that one into the game instead of making another.
        self:complain(texts.message(NAME_TAKEN))
        self.name:Focus()
    else
        entering.start(self, name, self.calling.prof)
    end
end

-- The hero may be the player's own, made in another window just now. Then he finds him among the others.
function Create:seek()
    local connection = Kestrun.KxLuaHelper.GetConnectParam()
    server.request("getRoles", { serverId = math.tointeger(connection.serverId) }, function(reply)
        for _, hero in ipairs(reply.playerList or {}) do
            if self.object and hero.name == connection.rolename then return session.returnToHeroes() end
        end
    end)
end

function Create:escape()
    self:close()
    self.back()
end

return Create
