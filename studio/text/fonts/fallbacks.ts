import type { TextItem } from '@/document/records'
import { isCatalogueFamily } from './catalogue'
import { FONT_FILE_FACTS } from './font-file-facts'
import { embeddedFontFaces } from './project-faces'

interface Script {
  name: string
  letters: RegExp
  family: string
  serifFamily?: string
}

/** The family that stands in where another lacks the letters of a script. */
const SCRIPTS: readonly Script[] = [
  { name: 'arabic', letters: /\p{Script=Arabic}/u, family: 'Noto Sans Arabic' },
  { name: 'hebrew', letters: /\p{Script=Hebrew}/u, family: 'Noto Sans Hebrew' },
  { name: 'thai', letters: /\p{Script=Thai}/u, family: 'Noto Sans Thai' },
  {
    name: 'devanagari',
    letters: /\p{Script=Devanagari}/u,
    family: 'Noto Sans Devanagari',
    serifFamily: 'Noto Serif Devanagari',
  },
  { name: 'bengali', letters: /\p{Script=Bengali}/u, family: 'Noto Sans Bengali' },
  { name: 'tamil', letters: /\p{Script=Tamil}/u, family: 'Noto Sans Tamil' },
  { name: 'telugu', letters: /\p{Script=Telugu}/u, family: 'Noto Sans Telugu' },
  { name: 'kannada', letters: /\p{Script=Kannada}/u, family: 'Noto Sans Kannada' },
  { name: 'malayalam', letters: /\p{Script=Malayalam}/u, family: 'Noto Sans Malayalam' },
  { name: 'gujarati', letters: /\p{Script=Gujarati}/u, family: 'Noto Sans Gujarati' },
  { name: 'gurmukhi', letters: /\p{Script=Gurmukhi}/u, family: 'Noto Sans Gurmukhi' },
  {
    name: 'japanese',
    letters: /[\p{Script=Hiragana}\p{Script=Katakana}ー]/u,
    family: 'Noto Sans JP',
    serifFamily: 'Noto Serif JP',
  },
  { name: 'korean', letters: /\p{Script=Hangul}/u, family: 'Noto Sans KR' },
  { name: 'chinese-traditional', letters: /\p{Script=Bopomofo}/u, family: 'Noto Sans TC' },
  { name: 'emoji', letters: /\p{Emoji_Presentation}|\uFE0F|\u20E3/u, family: 'Noto Color Emoji' },
  { name: 'cyrillic', letters: /\p{Script=Cyrillic}/u, family: 'Noto Sans', serifFamily: 'Noto Serif' },
  { name: 'greek', letters: /\p{Script=Greek}/u, family: 'Noto Sans', serifFamily: 'Noto Serif' },
]

/** Han letters look as in the script around them; alone, and in no known language, they are taken for Chinese. */
const HAN = /[\p{Script=Han}\u3000-\u303F\uFF00-\uFFEF]/u
const HAN_SCRIPTS = ['japanese', 'korean', 'chinese-traditional']
const HAN_SCRIPT_OF: Partial<Record<string, string>> = { ja: 'japanese', ko: 'korean' }
const SIMPLIFIED_CHINESE: Script = { name: 'chinese-simplified', letters: HAN, family: 'Noto Sans SC' }

const ONLY_LATIN = /^[\s\u0020-\u024F\u1E00-\u1EFF\u2010-\u2027\u2030-\u203A\u20A0-\u20BF\u2122]*$/
const SERIF =
  /serif(?! ?sans)|garamond|playfair|merriweather$|lora|bodoni|fraunces|baskerville|crimson|stix|cormorant/i

/**
 * Families that cover the letters of the text which the family lacks; Han letters are read in the whole text, and alone
 * in its language.
 */
export function fontFallbackFamilies(
  family: string,
  text: string,
  wholeText = text,
  language?: TextItem['textLanguage'],
): string[] {
  if (ONLY_LATIN.test(text)) return []
  const families = scriptsOf(text, wholeText, language)
    .filter((script) => !coversScript(family, script.name))
    .map((script) => (SERIF.test(family) && script.serifFamily) || script.family)
  return [...new Set(families)].filter((fallback) => fallback !== family)
}

/** Which of a span's families draws a letter. */
export function familyOfCluster(
  family: string,
  fallbacks: readonly string[],
  cluster: string,
  wholeText: string,
  language: TextItem['textLanguage'],
): string {
  const [needed] = fontFallbackFamilies(family, cluster, wholeText, language)
  return needed && fallbacks.includes(needed) ? needed : family
}

/** Whether the family has its own forms for brackets and dashes in columns, which otherwise turn. */
export function hasUprightForms(family: string): boolean {
  const features = importedFeatures(family)
  if (features) return features.has('vert')
  const scripts = FONT_FILE_FACTS[family]?.scripts ?? []
  return scripts.some((script) => HAN_SCRIPTS.includes(script) || script === SIMPLIFIED_CHINESE.name)
}

function scriptsOf(text: string, wholeText: string, language: TextItem['textLanguage']): Script[] {
  const found = SCRIPTS.filter(({ letters }) => letters.test(text))
  if (!HAN.test(text) || found.some(({ name }) => HAN_SCRIPTS.includes(name))) return found
  const around = SCRIPTS.find(({ name, letters }) => HAN_SCRIPTS.includes(name) && letters.test(wholeText))
  const known = SCRIPTS.find(({ name }) => name === (language && HAN_SCRIPT_OF[language]))
  return [...found, around ?? known ?? SIMPLIFIED_CHINESE]
}

/** Features that only fonts for a script have. */
const TELLING_FEATURES: Record<string, string> = {
  arabic: 'fina',
  japanese: 'vert',
  korean: 'vert',
  'chinese-traditional': 'vert',
  'chinese-simplified': 'vert',
}

/**
 * What an imported family covers is told by its features, else unknown: then its fallbacks are named, and go
 * unused where it has the letters.
 */
function coversScript(family: string, script: string): boolean {
  const features = importedFeatures(family)
  if (features) return features.has(TELLING_FEATURES[script] ?? '')
  return isCatalogueFamily(family) && FONT_FILE_FACTS[family]?.scripts?.includes(script) === true
}

function importedFeatures(family: string): Set<string> | null {
  const faces = embeddedFontFaces().filter((face) => face.family === family)
  return faces.length > 0
    ? new Set(faces.flatMap((face) => face.features?.map(({ tag }) => tag) ?? []))
    : null
}
