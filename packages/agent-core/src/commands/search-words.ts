/** Words that say nothing about what is looked for. */
export const STOP_WORDS: ReadonlySet<string> = new Set([
  'a',
  'an',
  'the',
  'to',
  'of',
  'on',
  'in',
  'and',
  'or',
  'for',
  'with',
  'my',
  'it',
])

/**
 * Words that mean commands of other names, the best first. Two words name one command; a single word
 * stands for every command whose name has it.
 */
export const SEARCH_SYNONYMS: ReadonlyMap<string, readonly string[]> = new Map([
  ['cut', ['clip trim', 'clip split', 'speech cut', 'delete']],
  ['shorten', ['clip trim']],
  ...each(['title', 'headline', 'lower', 'third'], ['graphic create', 'text add']),
  ...each(['kinetic', 'explainer', 'callout', 'gsap', 'three', 'overlay'], ['graphic create']),
  ['typography', ['graphic create', 'text']],
  ...each(['motion', 'animate', 'animation'], ['graphic create', 'keyframe set', 'preset']),
  ...each(['graphics', 'html', 'code', 'scene'], ['graphic create', 'graphic']),
  ['fade', ['transition add', 'keyframe', 'audio set']],
  ...each(['dissolve', 'crossfade'], ['transition add']),
  ['sound', ['audio sfx', 'audio place', 'audio']],
  ['sfx', ['audio sfx', 'audio place']],
  ['whoosh', ['audio sfx']],
  ['lands', ['audio place']],
  ['bed', ['music make', 'music fit']],
  ...each(['narration', 'voiceover'], ['generate voiceover']),
  ['voice', ['generate voiceover', 'audio options']],
  ...each(['subtitle', 'subtitles'], ['caption']),
  ...each(['export', 'deliver'], ['render']),
  ...each(['screenshot', 'frame'], ['look frame']),
  ['see', ['look frame', 'look strip']],
  ['check', ['verify', 'look layout']],
  ['revert', ['undo']],
  ...each(['color', 'colour', 'grade'], ['effect look', 'effect']),
  ...each(['zoom', 'punch'], ['keyframe set', 'clip transform']),
  ...each(['slow', 'fast'], ['clip speed']),
  ['place', ['clip insert', 'audio place']],
  ['file', ['media import']],
  ...each(['download', 'youtube'], ['fetch']),
  ...each(['link', 'url'], ['fetch', 'capture']),
  ...each(['website', 'webpage', 'page', 'article', 'blog'], ['capture']),
  ['image', ['generate', 'media']],
  ['footage', ['clip insert', 'media import']],
  ['follow', ['attach', 'caption follow', 'track face']],
  ...each(['stick', 'pin'], ['attach']),
  ['head', ['attach', 'track face']],
  ['blur', ['track blur-faces', 'effect']],
  ['privacy', ['track blur-faces']],
  ['speaker', ['caption follow', 'track face']],
])

/** Two words that together mean commands, the best first. */
export const SEARCH_PHRASES: readonly (readonly [phrase: string, commands: readonly string[]])[] = [
  ['sound effect', ['audio sfx', 'audio place']],
  ['lower third', ['graphic create']],
  ['motion graphic', ['graphic create']],
  ['slow motion', ['clip speed']],
  ['voice over', ['generate voiceover']],
  ['end card', ['graphic create']],
]

/**
 * Makes one map entry per word, all sharing the same targets, to be spread into `SEARCH_SYNONYMS`:
 * `each(['slow', 'fast'], ['clip speed'])` gives an entry for `slow` and one for `fast`. The
 * targets keep their order, which ranks them. A Map keeps only the last entry of a repeated key,
 * so a word listed twice would lose its earlier targets; put all its targets in one entry instead.
 * It must stay a function declaration: the map above calls it while the module loads, and a
 * `const` down here would not be ready by then.
 */
function each(words: readonly string[], targets: readonly string[]): [string, readonly string[]][] {
  return words.map((word) => [word, targets])
}
