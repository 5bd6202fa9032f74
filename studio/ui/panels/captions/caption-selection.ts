import { createStore } from '@/base/store'

/** The line, and perhaps the word in it, that the caption editor works on. */
interface SelectedCaption {
  captionId: string
  cueId: string
  wordId?: string
}

export type SelectedWord = SelectedCaption & { wordId: string }

/** Several words on end, over lines and clips. */
interface WordSpan {
  /** Where it began; it grows from there. */
  anchor: SelectedWord
  keys: ReadonlySet<string>
}

export interface CaptionTyping {
  /** That began it. */
  firstKey?: string
  /** The word was made to be typed, and goes again when it isn't. */
  isNew?: boolean
}

/** What a look or transition is given to. */
export type StylingScope = 'all' | 'track' | 'clip' | 'line' | 'word'

interface CaptionSelection {
  selected: SelectedCaption | null
  /** The selected word or line is being typed over. */
  typing: CaptionTyping | null
  /** In place of the selected one. */
  span: WordSpan | null
  /** The captions that the editor shows. */
  shownIds: readonly string[]
  view: 'words' | 'style'
  styling: StylingScope
  select(selected: SelectedCaption | null, typing?: CaptionTyping): void
  style(styling: StylingScope): void
}

export const CaptionSelectionStore = createStore<CaptionSelection>((set) => ({
  selected: null,
  typing: null,
  span: null,
  shownIds: [],
  view: 'words',
  styling: 'clip',
  select: (selected, typing) => set({ selected, typing: typing ?? null, span: null }),
  style: (styling) => set({ styling, view: 'style' }),
}))
