import { entriesOf } from '@/base/entries-of'
import { foldText } from '@/base/names'
import './emoji-picker.css'
import { useState } from 'react'
import { interfaceLanguage } from '@/base/translate'
import { Button } from '@/ui/kit/button'
import { CompactInput } from '@/ui/kit/input'
import { useTranslate } from '@/ui/kit/use-translate'

interface EmojiPickerProps {
  current: string | undefined
  /** Null takes the emoji away. */
  onPick(emoji: string | null): void
}

/** Emoji that captions use, with the English words by which they are found. */
const EMOJI_GROUPS = {
  suggested:
    '😂 laugh funny joy|❤️ heart love red|🔥 fire hot lit|🎉 party celebrate|👀 eyes look see|💯 hundred perfect|🚀 rocket launch fast start|✨ sparkles magic new|👏 clap applause|🙏 thanks please pray|💡 idea light bulb|✅ check done yes|🤔 think question|😍 love eyes beautiful|💪 strong muscle power|⭐ star best',
  faces:
    '😀 happy smile grin|😄 happy laugh smile|😅 sweat relief phew|🤣 rolling laugh funny|🙂 smile slight|😉 wink|😊 blush happy|😇 angel innocent|🥰 love hearts|😘 kiss|😋 tasty yummy food|😜 crazy tongue joke|🤪 crazy wild|🤗 hug|🤭 oops giggle|🤫 quiet secret shush|😐 neutral blank|🙄 eyeroll annoyed|😏 smirk|😴 sleep tired|🥱 yawn bored|🤤 drool hungry|🤒 sick ill fever|🤯 mind blown explode wow|🥳 party birthday|😎 cool sunglasses|🤓 nerd study|🧐 inspect monocle|😕 confused|😟 worried|😮 surprised wow open|😱 scream fear shock|😢 cry sad|😭 sob cry sad|😤 proud steam|😡 angry mad|🤬 swear angry|💀 skull dead|👻 ghost|🤖 robot ai|👽 alien space|🤡 clown|💩 poop',
  people:
    '👍 thumbs up good yes like|👎 thumbs down bad no|👌 ok perfect|✌️ peace victory|🤞 luck fingers crossed|🤘 rock metal|👋 wave hello bye|🤝 handshake deal agree|🙌 hands up hooray|👉 point right|👈 point left|👆 point up|👇 point down below|☝️ one first up|✍️ write|🫶 heart hands|🧠 brain think smart|👂 ear listen|🗣️ speak talk voice|👤 person user|👥 people team|👶 baby child|👩 woman|👨 man|👵 grandmother old|👴 grandfather old|🧑‍💻 developer computer work|🧑‍🎨 artist paint|🧑‍🍳 cook chef|🧑‍🏫 teacher school|🧑‍⚕️ doctor health|👮 police|🏃 run fast|🚶 walk|💃 dance|🕺 dance|🧘 yoga calm',
  nature:
    '🐶 dog|🐱 cat|🐭 mouse|🐰 rabbit|🦊 fox|🐻 bear|🐼 panda|🦁 lion|🐮 cow|🐷 pig|🐸 frog|🐵 monkey|🐔 chicken|🐧 penguin|🐦 bird|🦄 unicorn|🐝 bee|🦋 butterfly|🐢 turtle|🐍 snake|🐙 octopus|🐬 dolphin|🐳 whale|🦈 shark|🌸 flower blossom spring|🌹 rose flower|🌻 sunflower|🌲 tree forest|🌴 palm beach|🌵 cactus desert|🍀 luck clover|🍂 autumn leaves|🌍 earth world globe|🌙 moon night|☀️ sun day hot|⛅ cloud weather|🌧️ rain|⛈️ storm|❄️ snow cold winter|⚡ lightning power energy|🌈 rainbow|🌊 wave sea ocean water|💧 drop water',
  food: '🍎 apple fruit|🍌 banana|🍓 strawberry|🍋 lemon|🍉 watermelon|🥑 avocado|🍅 tomato|🥕 carrot|🌽 corn|🍞 bread|🧀 cheese|🥚 egg|🍔 burger|🍟 fries|🍕 pizza|🌮 taco|🍣 sushi|🍜 noodles soup|🍝 pasta spaghetti|🥗 salad healthy|🍰 cake|🎂 birthday cake|🍪 cookie|🍫 chocolate|🍩 donut|🍦 ice cream|☕ coffee|🍵 tea|🍺 beer|🍷 wine|🍸 cocktail|🥂 cheers toast',
  activities:
    '⚽ football soccer|🏀 basketball|🎾 tennis|🏆 trophy win|🥇 gold first medal|🎯 target goal aim|🎮 game play|🎲 dice game|🎨 art paint|🎬 film movie clap|🎤 microphone sing|🎧 headphones music|🎵 music note|🎸 guitar|🎹 piano|🥁 drum|🎁 gift present|🎈 balloon|🎄 christmas|🎃 halloween pumpkin|🎓 graduate study|🏋️ gym lift|🚴 bicycle|🏊 swim|⛷️ ski',
  places:
    '🚗 car drive|🚕 taxi|🚌 bus|🚆 train|✈️ plane travel flight|🚢 ship|🚲 bicycle|🛸 ufo|🏠 house home|🏢 office building|🏥 hospital|🏫 school|🏦 bank|🏖️ beach holiday|🏔️ mountain|🏕️ camping tent|🌃 night city|🌅 sunrise sunset|🗺️ map|🧭 compass|🗽 liberty new york|🗼 tower',
  things:
    '📱 phone mobile|💻 laptop computer|⌨️ keyboard|🖥️ screen desktop|📷 camera photo|📹 video camera|📺 television|⏰ alarm clock time|⏳ hourglass wait time|💰 money bag rich|💵 dollar money cash|💳 card pay|💎 diamond gem|🔑 key|🔒 lock secure|🔧 wrench tool fix|🔨 hammer build|⚙️ gear settings|🧪 test science|🔬 microscope science|💊 pill medicine|🩺 doctor health|📚 books read|📖 book read|📝 note write|✏️ pencil|📌 pin|📎 clip|✂️ scissors cut|📦 box package|✉️ letter mail|📧 email|📣 announce megaphone|🔔 bell notification|🛒 cart shop buy|👕 shirt clothes|👟 shoe|👑 crown king queen|🕶️ sunglasses|💍 ring wedding',
  signs:
    '💔 broken heart|🧡 orange heart|💛 yellow heart|💚 green heart|💙 blue heart|💜 purple heart|🖤 black heart|🤍 white heart|💥 boom bang|💫 dizzy|💬 speech talk|💭 thought|❗ exclamation important|❓ question|⚠️ warning careful|🚫 forbidden no|❌ cross wrong no|➕ plus add|➖ minus|✔️ check|🔴 red circle|🟢 green circle|🔵 blue circle|⬆️ up|⬇️ down|➡️ right next|⬅️ left back|🔁 repeat|📈 chart up growth|📉 chart down loss|📊 chart data|🆕 new|🆓 free|🔝 top|1️⃣ one first|2️⃣ two second|3️⃣ three third|♻️ recycle|🏁 finish flag|🚩 red flag',
}

/** From a Latin capital to the sign that stands for it in a flag. */
const FLAG_LETTERS = 0x1f1a5

const COUNTRIES =
  'AD AE AF AG AI AL AM AO AQ AR AS AT AU AW AX AZ BA BB BD BE BF BG BH BI BJ BL BM BN BO BQ BR BS BT BV BW BY BZ CA CC CD CF CG CH CI CK CL CM CN CO CR CU CV CW CX CY CZ DE DJ DK DM DO DZ EC EE EG EH ER ES ET EU FI FJ FK FM FO FR GA GB GD GE GF GG GH GI GL GM GN GP GQ GR GS GT GU GW GY HK HM HN HR HT HU ID IE IL IM IN IO IQ IR IS IT JE JM JO JP KE KG KH KI KM KN KP KR KW KY KZ LA LB LC LI LK LR LS LT LU LV LY MA MC MD ME MF MG MH MK ML MM MN MO MP MQ MR MS MT MU MV MW MX MY MZ NA NC NE NF NG NI NL NO NP NR NU NZ OM PA PE PF PG PH PK PL PM PN PR PS PT PW PY QA RE RO RS RU RW SA SB SC SD SE SG SH SI SJ SK SL SM SN SO SR SS ST SV SX SY SZ TC TD TF TG TH TJ TK TL TM TN TO TR TT TV TW TZ UA UG UM UN US UY UZ VA VC VE VG VI VN VU WF WS XK YE YT ZA ZM ZW'

const GROUPS = entriesOf(EMOJI_GROUPS).map(([name, list]) => ({
  name,
  entries: list.split('|').map((entry) => {
    const space = entry.indexOf(' ')
    return { emoji: entry.slice(0, space), words: entry.slice(space + 1) }
  }),
}))

/** The flag of a country is its two letters in signs of their own. */
function countryFlags(): { emoji: string; words: string }[] {
  const names = new Intl.DisplayNames(interfaceLanguage(), { type: 'region' })
  return COUNTRIES.split(' ').map((code) => ({
    emoji: String.fromCodePoint(...Array.from(code, (letter) => letter.charCodeAt(0) + FLAG_LETTERS)),
    words: names.of(code) ?? code,
  }))
}

export function EmojiPicker({ current, onPick }: EmojiPickerProps) {
  const translate = useTranslate()
  const [search, setSearch] = useState('')
  const [flags] = useState(countryFlags)
  const wanted = foldText(search.trim())
  const groups = [...GROUPS, { name: 'flags' as const, entries: flags }]
    .map(({ name, entries }) => ({
      name,
      entries: entries.filter(({ emoji, words }) => foldText(words).includes(wanted) || emoji === wanted),
    }))
    .filter(({ entries }) => entries.length > 0)
  return (
    <div className="quobrix-emoji-picker">
      <header>
        <h3>{translate('captionEditor.emojiTitle')}</h3>
        {current && (
          <Button variant="ghost" size="xs" onClick={() => onPick(null)}>
            {translate('captionEditor.removeEmoji')}
          </Button>
        )}
      </header>
      <CompactInput
        type="search"
        aria-label={translate('captionEditor.searchEmoji')}
        placeholder={translate('captionEditor.searchEmoji')}
        value={search}
        autoFocus
        onChange={({ target }) => setSearch(target.value)}
      />
      <div>
        {groups.map(({ name, entries }) => (
          <section key={name} aria-label={translate(`captionEditor.emojiGroups.${name}`)}>
            <h4>{translate(`captionEditor.emojiGroups.${name}`)}</h4>
            {entries.map(({ emoji, words }) => (
              <button
                key={emoji}
                type="button"
                aria-label={words}
                aria-pressed={emoji === current}
                onClick={() => onPick(emoji)}
              >
                {emoji}
              </button>
            ))}
          </section>
        ))}
        {groups.length === 0 && <p>{translate('captionEditor.noEmoji')}</p>}
      </div>
    </div>
  )
}
