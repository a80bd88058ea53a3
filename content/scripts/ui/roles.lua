-- The account's heroes: the player picks one and goes into the valley with him.
local Create = require("ui.create")
local callings = require("callings")
local entering = require("ui.entering")
local session = require("session")
local stage = require("ui.stage")
local texts = require("texts")
local window = require("window")

local wrapper = Kestrun.KxLuaWrapper
local MOST = 4

local Roles = window.kind("UI/Windows/roles.prefab")
local roles = {}

local function read()
    local all = {}
    for place = 0, wrapper.GetPlayerBriefsCount() - 1 do all[place + 1] = wrapper.GetPlayerBrief(place) end
    return all
end

function Roles:opened(all)
    self.heroes = self:list("panel/roles", function(row, role) self:fill(row, role) end, self.choose)
    self.all = all
    self:choose(all[#all])
    stage.turnBy(self, "turn")
    self:click("back", self.escape)
    self:click("panel/enter", self.enter)
    entering.listen(self)
end

-- The last row can be the way to a new hero.
function Roles:fill(row, role)
    row:draw("", role == self.chosen and "row_chosen" or "row")
    if role == Create then
        row:draw("icon", "arrow_right")
        row:write("name", texts.newRole)
        row:write("about", texts.freePlaces:format(MOST - #self.all))
    else
        row:draw("icon", "person")
        row:write("name", role.name)
        row:write("about", ("%s · %s"):format(texts[callings[role.prof].name], texts.level:format(role.level)))
    end
end

function Roles:choose(role)
    if role == Create then
        self:close()
        Create:open(roles.open, roles.open)
        return
    end
    self.chosen = role
    stage.show(role.prof)
    local rows = table.move(self.all, 1, #self.all, 1, {})
    if #rows < MOST and not entering.isInside then rows[#rows + 1] = Create end
    self.heroes:set(rows)
end

function Roles:enter()
    entering.start(self, self.chosen.name, self.chosen.prof)
end

-- Back to the login.
function roles.leave()
    session.leave()
    Kestrun.KxLuaHelper.Relogin()
end

Roles.escape = roles.leave

-- Who has no hero yet begins with making one.
function roles.open()
    local all = read()
    if #all > 0 then Roles:open(all) else Create:open(roles.open, roles.leave) end
end

return roles
