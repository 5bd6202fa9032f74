/*
 * Holds the prompt for describing a video frame and turns the model's text into scene data and one
 * sentence. readSceneAnswer finds the fields with one pattern, sends each value to the parser for
 * its kind and stores it through setGiven, where undefined means not given and null means the
 * model said null. The returned caption is composed from those fields; the model's own caption
 * serves when the others yield no text. The names in the prompt and in FIELD_NAMES have to agree,
 * or a field goes unread.
 */
import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import type { SceneData } from '@/storage/records'

export const DESCRIPTION_PROMPT = `Describe this video frame for a search. Answer with these lines and nothing else:
caption: one sentence on what is seen
shotType: extreme wide shot, wide shot, medium-wide shot, medium shot, medium close-up, close-up or extreme close-up
subjects: [who or what is in it, at most four]
action: what they do
setting: the place
lighting: a few words
timeOfDay: day, night, dawn, dusk or null
weather: a word or null`

type TextField = Exclude<keyof SceneData, 'shotType' | 'subjects'>

const SHOT_TYPES = new Set([
  'extreme wide shot',
  'wide shot',
  'medium-wide shot',
  'medium shot',
  'medium close-up',
  'close-up',
  'extreme close-up',
])

/**
 * Turned round from type-to-aliases into alias-to-type, so 'long shot' finds 'wide shot'. The keys
 * are lower case, as parseShotType looks them up that way.
 */
const SHOT_ALIASES = new Map(
  Object.entries({
    'extreme wide shot': ['extreme wide', 'extreme wide shot', 'extreme long shot'],
    'wide shot': ['wide', 'wide shot', 'long shot'],
    'medium-wide shot': ['medium wide', 'medium wide shot', 'medium-wide shot'],
    'medium shot': ['medium', 'medium shot'],
    'medium close-up': ['medium close', 'medium close up', 'medium close-up'],
    'close-up': ['close', 'close up', 'close-up'],
    'extreme close-up': ['extreme close', 'extreme close up', 'extreme close-up'],
  }).flatMap(([shotType, aliases]) => aliases.map((alias) => [alias, shotType] as const)),
)

/** In this order: what one writes, the next may read. */
const SHOT_PHRASES: readonly (readonly [pattern: RegExp, phrase: string])[] = [
  [/\bextreme[\s-]+long[\s-]+shot\b/gi, 'extreme wide shot'],
  [/\bextreme[\s-]+wide[\s-]+shot\b/gi, 'extreme wide shot'],
  [/\bmedium[\s-]+wide[\s-]+shot\b/gi, 'medium-wide shot'],
  [/\bmedium[\s-]+close[\s-]*up\b/gi, 'medium close-up'],
  [/\bmedium[\s-]+close[\s-]+shot\b/gi, 'medium close-up'],
  [/\bextreme[\s-]+close[\s-]*up\b/gi, 'extreme close-up'],
  [/\bclose[\s-]*up\b/gi, 'close-up'],
  [/\blong[\s-]+shot\b/gi, 'wide shot'],
  [/\bwide[\s-]+shot\b/gi, 'wide shot'],
  [/\bmedium[\s-]+shot\b/gi, 'medium shot'],
]

/**
 * The keys are lower case because the captured name is lowered before the lookup. NAME is built
 * from them, so a matched name has an entry.
 */
const FIELD_NAMES: Readonly<Record<string, keyof SceneData>> = {
  caption: 'caption',
  shottype: 'shotType',
  shot_type: 'shotType',
  subjects: 'subjects',
  action: 'action',
  setting: 'setting',
  lighting: 'lighting',
  timeofday: 'timeOfDay',
  time_of_day: 'timeOfDay',
  weather: 'weather',
}
const NAME = `["']?(${Object.keys(FIELD_NAMES).join('|')})["']?\\s*:`
/**
 * Quoted text with its escapes. FIELD takes it whole, so a comma and a field name inside the
 * quotes do not begin another field.
 */
const QUOTED = `"(?:[^"\\\\]|\\\\.)*"|'(?:[^'\\\\]|\\\\.)*'`
/** A name at the start of a line or of a part of a record, and its value up to the next one. */
const FIELD = new RegExp(
  `(?:^|[{,\\n])\\s*${NAME}[^\\S\\n]*(${QUOTED}|\\[[^\\]]*\\]|[^\\n]*?)(?=\\s*(?:,\\s*${NAME}|,?\\s*(?:\\n|}|$)))`,
  'gi',
)

/** Small models answer with a record or with lines; both are read. Without a field the answer is the description. */
export function readSceneAnswer(answer: string): { caption: string; sceneData?: SceneData } {
  const sceneData: SceneData = {}
  for (const [, name = '', value = ''] of answer.matchAll(FIELD)) {
    const field = FIELD_NAMES[name.toLowerCase()]!
    // A shot type given as null fits no known type and stays unset, whereas the other fields keep
    // their null. A field that comes twice takes its last given value.
    if (field === 'subjects') setGiven(sceneData, field, parseSubjects(value))
    else if (field === 'shotType') setGiven(sceneData, field, parseShotType(parseFieldValue(value) ?? ''))
    else setGiven(sceneData, field satisfies TextField, parseFieldValue(value))
  }
  // Also reached when fields were found but none had a usable value, as with nothing but an
  // unknown shot type.
  if (Object.keys(sceneData).length === 0) return { caption: answer.trim() }
  return { caption: composeSceneSummary(sceneData), sceneData }
}

/** Undefined for nothing, null for the word. */
export function parseFieldValue(value: string): string | null | undefined {
  const text = value.trim()
  if (text === '') return undefined
  if (text.toLowerCase() === 'null') return null
  if (text.length > 1 && text.startsWith('"') && text.endsWith('"')) {
    // JSON.parse resolves the escapes. An invalid one such as \x throws, and the text between the
    // quotes is then kept as it stands.
    try {
      return JSON.parse(text)
    } catch {
      return text.slice(1, -1)
    }
  }
  if (text.length > 1 && text.startsWith("'") && text.endsWith("'")) {
    return text.slice(1, -1).replace(/\\(['"\\])/g, '$1')
  }
  return text.replace(/[\s.,;:]+$/, '')
}

export function parseShotType(value: string): string | undefined {
  const lower = value.toLowerCase()
  // 'Medium  Close Up' with two spaces has no alias, but the phrases turn it into 'medium
  // close-up'. The result must be a known type as a whole, so further words around it give
  // undefined.
  const shotType = SHOT_ALIASES.get(lower) ?? normalizeShotPhrases(value).toLowerCase()
  return SHOT_TYPES.has(shotType) ? shotType : undefined
}

function normalizeShotPhrases(text: string): string {
  return SHOT_PHRASES.reduce((result, [pattern, phrase]) => result.replace(pattern, phrase), text)
}

/** One sentence on the frame. */
export function composeSceneSummary(sceneData: SceneData): string {
  const { caption, shotType, subjects, action, setting, lighting, weather, timeOfDay } = sceneData
  const subject = subjects?.join(', ')
  let base = subject && action ? `${subject} ${startLower(action)}` : subject || action || ''
  // Lighting counts just where there is no setting, and then only to open a summary that has
  // neither subject nor action, as in 'scene in candle light'.
  const place = setting || lighting
  if (!base && place) base = `scene in ${place}`
  if (setting && base && !base.toLowerCase().includes(setting.toLowerCase())) base += ` in ${setting}`
  if (weather) base = base ? `${base} in ${weather} weather` : `${weather} weather`
  if (timeOfDay) base = base ? `${base} at ${timeOfDay}` : timeOfDay
  base ||= caption ?? ''
  if (!base) return ''
  return finishSentence(shotType ? `${shotType} of ${startLower(base)}` : base)
}

function setGiven<Field extends keyof SceneData>(
  sceneData: SceneData,
  field: Field,
  value: SceneData[Field],
): void {
  if (value !== undefined) sceneData[field] = value
}

function parseSubjects(value: string): string[] | null | undefined {
  const list = value.trim().replace(/^\[|\]$/g, '')
  const parts = list.match(new RegExp(`${QUOTED}|[^,]+`, 'g')) ?? []
  const subjects = parts.map(parseFieldValue)
  // A lone null means the model said null for the whole field. A null among other subjects is
  // dropped, and an empty list counts as not given.
  if (subjects.length === 1 && subjects[0] === null) return null
  const named = subjects.filter((subject) => typeof subject === 'string' && subject !== '') as string[]
  return named.length > 0 ? named : undefined
}

/** Abbreviations stay as they are. */
function startLower(text: string): string {
  return /^\p{Lu}(?!\p{Lu})/u.test(text) ? text.charAt(0).toLowerCase() + text.slice(1) : text
}

function finishSentence(text: string): string {
  const sentence = text.trim()
  const end = /[.!?…]$/.test(sentence) ? '' : '.'
  return capitalized(sentence) + end
}
