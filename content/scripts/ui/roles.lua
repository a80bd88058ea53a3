-- The account's heroes: the player picks one and goes into the valley with him.
local Create = require("ui.create")
local callings = require("callings")
local entering = require("ui.enterGame")
local heroes = require("heroes")
local outfits = require("outfits")
local session = require("session")
local stage = require("ui.stage")
local texts = require("texts")
local window = require("window")

local MOST = 4
-- How much is seen of the way to a new hero when there is no place for one.
local PALE = 0.45

local Roles = window.kind("UI/Windows/roles.prefab")
local roles = {}

function Roles:opened(all)
    self.all, self.rows = all, table.move(all, 1, #all, 1, {})
    self.rows[#self.rows + 1] = Create
    self.heroes = self:list("panel/roles", function(row, role) self:fill(row, role) end, self.choose)
    self:mark(heroes.findLastPlayed(all))
    stage.turnBy(self, "turn")
    self:click("back", self.escape)
    self:click("panel/enter", self.enter)
    entering.listen(self)
    if session.isTestCase() then self:enter() end
end

function Roles:isFull() return #self.all >= MOST end

-- The last row is the way to a new hero.
function Roles:fill(row, role)
    row.root.SceneObject:GetOrAdd(Engine.CanvasGroup).Alpha = role == Create and self:isFull() and PALE or 1
    row:draw("", role == self.marked and "row_chosen" or "row")
    row:show("icon", role == Create)
    row:show("portrait", role ~= Create)
    if role == Create then
        row:write("name", texts.newRole)
        row:write("about", self:isFull() and texts.noPlaces:format(MOST) or texts.freePlaces:format(MOST - #self.all))
    else
        row:draw("portrait", callings[role.prof].name .. outfits.getModelSuffix(role.worn), "portraits")
        row:write("name", role.name)
        row:write("about", ("%s · %s"):format(texts[callings[role.prof].name], texts.level:format(role.level)))
    end
end

function Roles:choose(role)
    if role == Create and self:isFull() then return self:complain(texts.noPlaces:format(MOST)) end
    self:mark(role)
    if role == Create then self:enter() end
end

function Roles:mark(role)
    self.marked = role
    if role ~= Create then stage.show(role.prof, role.worn) end
    self:write("panel/enter/label", role == Create and texts.newRole or texts.playOn)
    self:complain("")
    self.heroes:set(self.rows)
end

function Roles:walk(way)
    local next = self.heroes:beside(self.marked, way)
    if next ~= Create or not self:isFull() then self:mark(next) end
end

function Roles:enter()
    if self.marked == Create then
        self:close()
        Create:open(roles.open)
    else
        entering.start(self, self.marked.name, self.marked.prof)
    end
end

Roles.escape = session.returnToLogin

-- Who has no hero yet begins with making one.
function roles.open()
    local all = heroes.getAll()
    if #all > 0 then Roles:open(all) else Create:open(session.returnToLogin) end
end

return roles
