import type { AnimationPreset, PresetThumbnail, SavedPreset, TextPreset } from '@/animation/presets/records'
import { foldText } from '@/base/names'
import type { EasingConfig, ShapeType } from '@/document/records'
import type { LibraryDrag } from '@/editing/interaction/library-drag'
import type { DraggedTransition } from '@/editing/interaction/media-drag'
import type { LibraryShader } from '@/gpu/records'
import type { CanvasEditing } from '@/ui/canvas/canvas-editing-store'
import type { PreviewedEffect } from '../presets/effect-preview'
import type { SavedMotionPicture } from '../presets/saved-motion'
import type { SavedEntry } from './saved-preset-menu'

/** One thing that a person can add. */
export interface LibraryEntry {
  id: string
  label: string
  /** The heading under which it stands. */
  group: string
  description?: string
  /** Further words that find it. */
  words?: readonly string[]
  picture: EntryPicture
  /** What a press does: at the playhead, or with what is selected. */
  add(): void
  drag?: { library: LibraryDrag } | { transition: DraggedTransition }
  /** It chooses a tool for the picture, and gives it back when pressed again. */
  tool?: CanvasEditing['kind']
  /** What it applies to clips; its tile tells whether those that are selected have it or can't take it. */
  preset?: AnimationPreset | SavedPreset
  /** The person can rename and delete it. */
  saved?: SavedEntry
  /** Why it can't be added. */
  refusal?: string
}

export type EntryPicture =
  | { kind: 'text-style'; presetId: string }
  | { kind: 'shape'; shapeType: ShapeType; fill?: 'solid' | 'gradient' }
  | { kind: 'effects'; effects: readonly PreviewedEffect[] }
  | {
      kind: 'transition'
      presentationId: string
      direction?: string
      properties?: Record<string, number | string>
      easing?: EasingConfig
    }
  | { kind: 'text-motion'; preset: TextPreset }
  | { kind: 'motion'; thumbnail: PresetThumbnail }
  | ({ kind: 'saved-motion' } & SavedMotionPicture)
  | { kind: 'file'; src: string; transition?: LibraryShader }

export interface EntryGroup {
  name: string
  entries: LibraryEntry[]
}

/** Those in which every word of the query stands, by group in the order of the first entries. */
export function searchLibrary(query: string, entries: readonly LibraryEntry[]): EntryGroup[] {
  const wanted = foldText(query.trim()).split(/\s+/)
  const groups = new Map<string, LibraryEntry[]>()
  for (const entry of entries) {
    const { label, description = '', group, words = [] } = entry
    const text = foldText([label, description, group, ...words].join(' '))
    if (!wanted.every((word) => text.includes(word))) continue
    const found = groups.get(group)
    if (found) found.push(entry)
    else groups.set(group, [entry])
  }
  return Array.from(groups, ([name, found]) => ({ name, entries: found }))
}
