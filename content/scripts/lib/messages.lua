-- What has been said and found lately, the newest last. Text may hold small pictures:
--
--     messages.add(messages.picture("skybell") .. " Skybell")
local MOST, SECONDS = 6, 60

local messages = { all = {}, version = 0 }

local function change() messages.version = messages.version + 1 end

-- Stays for a minute, or for so many seconds.
function messages.add(text, seconds)
    local last = messages.all[#messages.all]
    if last and last.text == text then table.remove(messages.all) end
    table.insert(messages.all, { text = text, ends = Engine.Time.RealNow + (seconds or SECONDS) })
    if #messages.all > MOST then table.remove(messages.all, 1) end
    change()
end

-- For one of the small pictures in the skin's "icons".
function messages.picture(name) return ("<quad name=%s size=18 width=1 />"):format(name) end

-- Each frame: forgets what is old.
function messages.step()
    local now = Engine.Time.RealNow
    for place = #messages.all, 1, -1 do
        if now > messages.all[place].ends then
            table.remove(messages.all, place)
            change()
        end
    end
end

return messages
