/*
 * Builds the groups of emoji for a picker and pairs each emoji with the words that describe it.
 * The pairing goes by position: the third emoji of a group gets the third part of its translated
 * text, split at '|'. Adding, removing or moving an emoji therefore needs the same change in the
 * texts of every language. Flags follow as the last group, computed from country codes and named
 * by the platform.
 */
import { entriesOf } from '@/base/entries-of'
import { interfaceLanguage, type translate as Translate } from '@/base/translate'

/** Emoji that captions use. The words by which they are found stand among the texts, in this order. */
const EMOJI_GROUPS = {
  suggested: '😂 ❤️ 🔥 🎉 👀 💯 🚀 ✨ 👏 🙏 💡 ✅ 🤔 😍 💪 ⭐',
  faces:
    '😀 😄 😅 🤣 🙂 😉 😊 😇 🥰 😘 😋 😜 🤪 🤗 🤭 🤫 😐 🙄 😏 😴 🥱 🤤 🤒 🤯 🥳 😎 🤓 🧐 😕 😟 😮 😱 😢 😭 😤 😡 🤬 💀 👻 🤖 👽 🤡 💩',
  people:
    '👍 👎 👌 ✌️ 🤞 🤘 👋 🤝 🙌 👉 👈 👆 👇 ☝️ ✍️ 🫶 🧠 👂 🗣️ 👤 👥 👶 👩 👨 👵 👴 🧑‍💻 🧑‍🎨 🧑‍🍳 🧑‍🏫 🧑‍⚕️ 👮 🏃 🚶 💃 🕺 🧘',
  nature:
    '🐶 🐱 🐭 🐰 🦊 🐻 🐼 🦁 🐮 🐷 🐸 🐵 🐔 🐧 🐦 🦄 🐝 🦋 🐢 🐍 🐙 🐬 🐳 🦈 🌸 🌹 🌻 🌲 🌴 🌵 🍀 🍂 🌍 🌙 ☀️ ⛅ 🌧️ ⛈️ ❄️ ⚡ 🌈 🌊 💧',
  food: '🍎 🍌 🍓 🍋 🍉 🥑 🍅 🥕 🌽 🍞 🧀 🥚 🍔 🍟 🍕 🌮 🍣 🍜 🍝 🥗 🍰 🎂 🍪 🍫 🍩 🍦 ☕ 🍵 🍺 🍷 🍸 🥂',
  activities: '⚽ 🏀 🎾 🏆 🥇 🎯 🎮 🎲 🎨 🎬 🎤 🎧 🎵 🎸 🎹 🥁 🎁 🎈 🎄 🎃 🎓 🏋️ 🚴 🏊 ⛷️',
  places: '🚗 🚕 🚌 🚆 ✈️ 🚢 🚲 🛸 🏠 🏢 🏥 🏫 🏦 🏖️ 🏔️ 🏕️ 🌃 🌅 🗺️ 🧭 🗽 🗼',
  things:
    '📱 💻 ⌨️ 🖥️ 📷 📹 📺 ⏰ ⏳ 💰 💵 💳 💎 🔑 🔒 🔧 🔨 ⚙️ 🧪 🔬 💊 🩺 📚 📖 📝 ✏️ 📌 📎 ✂️ 📦 ✉️ 📧 📣 🔔 🛒 👕 👟 👑 🕶️ 💍',
  signs:
    '💔 🧡 💛 💚 💙 💜 🖤 🤍 💥 💫 💬 💭 ❗ ❓ ⚠️ 🚫 ❌ ➕ ➖ ✔️ 🔴 🟢 🔵 ⬆️ ⬇️ ➡️ ⬅️ 🔁 📈 📉 📊 🆕 🆓 🔝 1️⃣ 2️⃣ 3️⃣ ♻️ 🏁 🚩',
}

/** From a Latin capital to the sign that stands for it in a flag. */
const FLAG_LETTERS = 0x1f1a5

/**
 * Codes are two capitals with one space between them. A doubled space would give an empty code,
 * which Intl.DisplayNames rejects with a RangeError.
 */
const COUNTRIES =
  'AD AE AF AG AI AL AM AO AQ AR AS AT AU AW AX AZ BA BB BD BE BF BG BH BI BJ BL BM BN BO BQ BR BS BT BV BW BY BZ CA CC CD CF CG CH CI CK CL CM CN CO CR CU CV CW CX CY CZ DE DJ DK DM DO DZ EC EE EG EH ER ES ET EU FI FJ FK FM FO FR GA GB GD GE GF GG GH GI GL GM GN GP GQ GR GS GT GU GW GY HK HM HN HR HT HU ID IE IL IM IN IO IQ IR IS IT JE JM JO JP KE KG KH KI KM KN KP KR KW KY KZ LA LB LC LI LK LR LS LT LU LV LY MA MC MD ME MF MG MH MK ML MM MN MO MP MQ MR MS MT MU MV MW MX MY MZ NA NC NE NF NG NI NL NO NP NR NU NZ OM PA PE PF PG PH PK PL PM PN PR PS PT PW PY QA RE RO RS RU RW SA SB SC SD SE SG SH SI SJ SK SL SM SN SO SR SS ST SV SX SY SZ TC TD TF TG TH TJ TK TL TM TN TO TR TT TV TW TZ UA UG UM UN US UY UZ VA VC VE VG VI VN VU WF WS XK YE YT ZA ZM ZW'

interface Emoji {
  emoji: string
  words: string
}

export function emojiGroups(translate: typeof Translate) {
  const groups = entriesOf(EMOJI_GROUPS).map(([name, emoji]) => {
    const words = translate(`captionEditor.emojiWords.${name}`).split('|')
    // Too few words leave the last emoji with an empty string instead of failing, and words beyond
    // the last emoji are dropped.
    return {
      name,
      entries: emoji.split(' ').map((sign, at): Emoji => ({ emoji: sign, words: words[at] ?? '' })),
    }
  })
  return [...groups, { name: 'flags' as const, entries: countryFlags() }]
}

/** The flag of a country is its two letters in signs of their own. */
function countryFlags(): Emoji[] {
  const names = new Intl.DisplayNames(interfaceLanguage(), { type: 'region' })
  // For DE, the letter D is 0x44 and becomes 0x1F1E9, and E is 0x45 and becomes 0x1F1EA; fonts
  // with flags draw the two signs as one. Where no name is found, the code itself serves as the
  // words.
  return COUNTRIES.split(' ').map((code) => ({
    emoji: String.fromCodePoint(...Array.from(code, (letter) => letter.charCodeAt(0) + FLAG_LETTERS)),
    words: names.of(code) ?? code,
  }))
}
