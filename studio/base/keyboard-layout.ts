import { createStore } from './store'

type LayoutMap = ReadonlyMap<string, string>

/** What the person's keyboard types in each place, where the browser tells. */
export const KeyboardLayoutStore = createStore<{ layout: LayoutMap | null }>(() => ({ layout: null }))

let isAsked = false

export function readKeyboardLayout(): void {
  if (isAsked) return
  isAsked = true
  const { keyboard } = navigator as { keyboard?: { getLayoutMap?(): Promise<LayoutMap> } }
  keyboard?.getLayoutMap?.().then(
    (layout) => KeyboardLayoutStore.setState({ layout }),
    () => {},
  )
}

const PUNCTUATION_CODES = new Map(
  [
    'Comma',
    'Period',
    'Slash',
    'Backslash',
    'Semicolon',
    'Quote',
    'Backquote',
    'Minus',
    'Equal',
    'BracketLeft',
    'BracketRight',
  ].map((code) => [code.toLowerCase(), code]),
)

/** The character that the key in a place types; undefined for other keys and unknown keyboards. */
export function characterOnKey(place: string): string | undefined {
  return KeyboardLayoutStore.getState().layout?.get(codeOfPlace(place) ?? '')
}

function codeOfPlace(place: string): string | undefined {
  if (/^[a-z]$/.test(place)) return `Key${place.toUpperCase()}`
  if (/^[0-9]$/.test(place)) return `Digit${place}`
  return PUNCTUATION_CODES.get(place)
}
