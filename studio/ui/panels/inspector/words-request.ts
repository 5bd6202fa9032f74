import { createStore } from '@/base/store'
import type { TextItem } from '@/document/records'
import { patchOfTyped, readShownWords } from '../text/shown-words'
import { commitPatch } from './property-edits'

interface WordsRequest {
  itemId: string | null
  /** Has the keyboard until the inspector shows the layer, so that no letter becomes a command. */
  typedAhead?: HTMLInputElement
  /** It keeps the keyboard until the word that the input method is making stands. */
  isComposing?: boolean
}

/** The text layer whose words the person wants to type; the inspector answers as soon as it shows them. */
export const WordsRequestStore = createStore<WordsRequest>(() => ({ itemId: null }))

export function requestWords(itemId: string, label: string): void {
  const typedAhead = document.createElement('input')
  typedAhead.setAttribute('aria-label', label)
  // Without room for a word the browser puts the next one before it.
  typedAhead.style.cssText =
    'position: fixed; inset: 0 auto auto 0; width: 200px; opacity: 0; pointer-events: none'
  typedAhead.addEventListener('compositionstart', () => WordsRequestStore.setState({ isComposing: true }))
  typedAhead.addEventListener('compositionend', () => WordsRequestStore.setState({ isComposing: false }))
  typedAhead.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    event.preventDefault()
    typedAhead.blur()
  })
  typedAhead.addEventListener('blur', () => {
    typedAhead.remove()
    if (WordsRequestStore.getState().typedAhead !== typedAhead) return
    endRequest()
    // The person goes on before the inspector shows the layer.
    const { value } = typedAhead
    if (value) commitPatch([itemId], (item) => patchOfTyped(readShownWords(item as TextItem), value))
  })
  document.body.append(typedAhead)
  typedAhead.focus({ preventScroll: true })
  WordsRequestStore.setState({ itemId, typedAhead })
}

/** The field takes the keyboard, with its words marked or already replaced by what was typed. */
export function takeWordsRequest(field: HTMLTextAreaElement): void {
  const { typedAhead } = WordsRequestStore.getState()
  endRequest()
  field.focus()
  field.select()
  if (!typedAhead?.value) return
  field.setRangeText(typedAhead.value, 0, field.value.length, 'end')
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

function endRequest(): void {
  WordsRequestStore.setState({ itemId: null, typedAhead: undefined, isComposing: false })
}
