/*
 * Lays out the groups of library tiles, rates them against the selected clips and moves the focus
 * between them. `LibraryGrid` works out why an entry can't be added, puts groups that are refused
 * throughout at the end, and keeps one tile as the current one. The arrow keys are handled on the
 * surrounding element by `moveBetweenTiles`, which finds the tiles in the page and lets
 * `neighbourOf` choose by order or by place on the screen. Focusing a tile reports back through
 * `onFocus` and so makes it current.
 */
import { type KeyboardEvent, type MouseEvent, useMemo, useState } from 'react'
import type { Point } from '@/base/geometry'
import { useStore } from '@/base/use-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTranslate } from '@/ui/kit/use-translate'
import { presetUnavailableReason } from '../presets/preset-outcome'
import { appliedPresets } from './animation-entries'
import type { EntryGroup, LibraryEntry } from './library-entry'
import { LibraryTile } from './library-tile'
import { type SavedEntry, SavedPresetMenu } from './saved-preset-menu'
import { useSelectedClips } from './selected-clips'

/** The tiles by group. Tab reaches one of them, the arrow keys the others. */
export function LibraryGrid({ groups }: { groups: readonly EntryGroup[] }) {
  const translate = useTranslate()
  const clips = useSelectedClips()
  const keyframes = useStore(KeyframesStore, (state) => state.keyframes)
  // biome-ignore lint/correctness/useExhaustiveDependencies: looks are found in the clips' keys, too.
  const appliedIds = useMemo(
    () => new Set(clips.flatMap((clip) => appliedPresets(clip).map(({ presetId }) => presetId))),
    [clips, keyframes],
  )
  const [focusedId, setFocusedId] = useState('')
  const [menu, setMenu] = useState<{ at: Point; saved: SavedEntry } | null>(null)
  const [renamedId, setRenamedId] = useState<string | null>(null)
  // An entry with a preset is judged by the selected clips, and its own `refusal` is not looked
  // at. Others have just that fixed reason. Null means that the entry can be added.
  const refusalOf = ({ preset, refusal }: LibraryEntry) =>
    preset ? presetUnavailableReason(preset, clips, translate) : (refusal ?? null)
  // `refusals` runs parallel to `entries`: the tile at index `at` reads its reason from the same
  // index, so neither list may be sorted or filtered alone.
  const rated = groups.map((group) => ({ ...group, refusals: group.entries.map(refusalOf) }))
  // What the selection can't take stands last.
  const isClosed = ({ refusals }: (typeof rated)[number]) =>
    Number(refusals.every((refusal) => refusal !== null))
  // An open group counts 0 and a closed one 1. The sort is stable, so with A closed and B and C
  // open the order becomes B, C, A. One entry that can be added keeps its group open.
  const shownGroups = rated.toSorted((a, b) => isClosed(a) - isClosed(b))
  const entries = shownGroups.flatMap((group) => group.entries)
  // A search or a new page can remove the focused tile. The first one shown then takes its place,
  // so that Tab still finds a way in; without entries there is no current tile.
  const currentId = entries.some(({ id }) => id === focusedId) ? focusedId : entries[0]?.id
  const openMenu = ({ saved }: LibraryEntry, event: MouseEvent) => {
    // For entries that aren't saved the event is left alone, and the browser's own menu opens.
    if (!saved) return
    event.preventDefault()
    setMenu({ at: { x: event.clientX, y: event.clientY }, saved })
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the tiles inside are the controls.
    <div
      className="quobrix-library-groups"
      onKeyDown={(event) => moveBetweenTiles(event, '[data-library-entry]')}
    >
      {shownGroups.map(({ name, entries: shown, refusals }) => (
        <section key={name}>
          <h3>{name}</h3>
          <div className="quobrix-library-grid">
            {shown.map((entry, at) => (
              <LibraryTile
                key={entry.id}
                entry={entry}
                refusal={refusals[at]!}
                isApplied={entry.preset && appliedIds.has(entry.preset.id)}
                isCurrent={entry.id === currentId}
                isRenamed={entry.saved?.id === renamedId}
                onRenamed={() => setRenamedId(null)}
                onFocus={() => setFocusedId(entry.id)}
                onContextMenu={(event) => openMenu(entry, event)}
              />
            ))}
          </div>
        </section>
      ))}
      <SavedPresetMenu request={menu} onRename={setRenamedId} onClose={() => setMenu(null)} />
    </div>
  )
}

/** The tiles keep the arrow keys also at their ends: elsewhere these move the playhead. */
export function moveBetweenTiles(event: KeyboardEvent<HTMLElement>, selector: string): void {
  const tiles = [...event.currentTarget.querySelectorAll<HTMLElement>(selector)]
  const tile = event.target as HTMLElement
  // The target itself must be a tile. Arrow keys pressed in an element nested inside one keep
  // their usual effect.
  if (!event.key.startsWith('Arrow') || !tiles.includes(tile)) return
  event.preventDefault()
  const next = neighbourOf(tiles, tile, event.key)
  next?.focus()
  next?.scrollIntoView({ block: 'nearest' })
}

/** Up and down lead to the nearest tile of the next row, whatever group that belongs to. */
export function neighbourOf(
  tiles: readonly HTMLElement[],
  tile: HTMLElement,
  key: string,
): HTMLElement | undefined {
  const at = tiles.indexOf(tile)
  if (at < 0) return undefined
  // At the first tile the index is -1 and at the last one it is past the end; both give undefined,
  // and the focus stays.
  if (key === 'ArrowLeft') return tiles[at - 1]
  if (key === 'ArrowRight') return tiles[at + 1]
  if (key !== 'ArrowUp' && key !== 'ArrowDown') return undefined
  const placeOf = (element: HTMLElement) => element.getBoundingClientRect()
  const { top, left } = placeOf(tile)
  // Going up, the earlier tiles are reversed so that the nearest row comes first in both
  // directions. Tiles whose tops differ by at most one pixel count as the same row and are left
  // out.
  const ahead = (key === 'ArrowDown' ? tiles.slice(at) : tiles.slice(0, at).reverse()).filter(
    (other) => Math.abs(placeOf(other).top - top) > 1,
  )
  // The first tile ahead decides which row is meant. Without one, the filter has nothing to visit
  // and the result is undefined.
  const row = ahead.filter((other) => Math.abs(placeOf(other).top - placeOf(ahead[0]!).top) < 1)
  const distance = (other: HTMLElement) => Math.abs(placeOf(other).left - left)
  // From a tile at left 100, a row with lefts 0, 90 and 180 gives the distances 100, 10 and 80, so
  // the one at 90 is chosen.
  return row.toSorted((a, b) => distance(a) - distance(b))[0]
}
