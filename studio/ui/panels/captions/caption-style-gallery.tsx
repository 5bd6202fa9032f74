/*
 * Offers caption looks as tiles that show a sample and play it under the pointer. Saved looks come
 * from a shared store that is loaded on mounting, built-in ones from the recipes of the chosen
 * family. Both go through the same tile, which builds a small stage from the look, draws it at
 * rest and hands the look to the caller on a click. The gallery itself keeps just the filter, the
 * open menu and the entry being renamed; which look is current or being applied is told from
 * outside.
 */
import './caption-looks.css'
import { ListFilter } from 'lucide'
import { type ReactNode, useEffect, useMemo, useState } from 'react'
import type { Point, Rect, Size } from '@/base/geometry'
import { useStore } from '@/base/use-store'
import type { CaptionPresentation } from '@/document/records'
import { captionStyleDescription, captionStyleName } from '@/locales/catalogue-names'
import { captionGalleryRecipes } from '@/text/captions/recipes'
import { SavedCaptionStyleStore } from '@/text/captions/saved-styles'
import {
  DropdownMenu,
  DropdownMenuChoices,
  DropdownMenuContent,
  DropdownMenuTrigger,
} from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { CheckIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { type SavedEntry, SavedPresetMenu, SavedPresetRenameField } from '../library/saved-preset-menu'
import { DrawnPicture } from '../presets/drawn-picture'
import { useHoverClock } from '../presets/hover-clock'
import { drawStage, type PreviewStage, type StageLayer } from '../presets/preview-stage'
import { LayerFilm } from '../presets/text-preset-tiles'
import { captionLookStage } from './caption-look-stage'

interface CaptionLayerViewProps {
  layer: StageLayer
  stage: PreviewStage
  /** Shown at rest. */
  frame: number
  /** Plays from the start, over and over. */
  live?: boolean
}

const FilterIcon = createIcon(ListFilter, 'FilterIcon')
/** Of the stage's canvas. */
const ONE_WORD: Rect = { x: 540, y: 315, width: 200, height: 90 }
/**
 * These values are also the ends of translation keys, so a new family needs its text under
 * captionEditor.families. The first one stands for no filter and leaves the trigger unmarked.
 */
const FILTERS = ['all', 'minimal', 'bold', 'editorial', 'cinematic', 'playful'] as const
type Filter = (typeof FILTERS)[number]

interface CaptionStyleGalleryProps {
  /** The look that the captions have. */
  currentId: string | undefined
  /** The look that is being applied. */
  applyingId: string | null
  /** A single line takes built-in looks alone. */
  hasSavedStyles: boolean
  /** Looks that are not the captions' own. */
  codeLooks: ReactNode
  onApply(look: CaptionPresentation): void
}

/** Looks to choose from: the person's own, then the built-in ones. */
export function CaptionStyleGallery(props: CaptionStyleGalleryProps) {
  const { currentId, applyingId, hasSavedStyles, codeLooks, onApply } = props
  const translate = useTranslate()
  const saved = useStore(SavedCaptionStyleStore, (state) => state.presets)
  const [filter, setFilter] = useState<Filter>('all')
  // Holds the place of the pointer along with the entry, as one menu serves all the saved tiles.
  const [menu, setMenu] = useState<{ at: Point; saved: SavedEntry } | null>(null)
  const [renamedId, setRenamedId] = useState<string | null>(null)
  // The void makes the effect return undefined. React would take anything else that is returned
  // for a cleanup function.
  useEffect(() => void SavedCaptionStyleStore.getState().load(), [])
  // Keeps the look objects the same from one render to the next. Each tile remembers its stage by
  // the identity of its look, so fresh objects would have all the stages built again whenever a
  // menu opens or a look is applied.
  const builtIn = useMemo(
    () =>
      captionGalleryRecipes(filter).map((recipe) => ({
        recipe,
        look: { recipeId: recipe.id, recipeVersion: 1 } satisfies CaptionPresentation,
      })),
    [filter],
  )
  // While a look is being applied, the whole gallery is disabled, but just the tile with that
  // recipe id is marked busy. This keeps a second choice from starting before the first is done.
  const tileOf = (look: CaptionPresentation, label: string, description: string) => (
    <CaptionStyleTile
      key={look.recipeId}
      look={look}
      label={label}
      description={description}
      isSelected={look.recipeId === currentId}
      isBusy={look.recipeId === applyingId}
      isDisabled={applyingId !== null}
      onChoose={onApply}
    />
  )
  return (
    <div className="quobrix-caption-gallery">
      {hasSavedStyles && saved.length > 0 && (
        <section aria-label={translate('captionEditor.savedStyles')}>
          <header>
            <h3>{translate('captionEditor.savedStyles')}</h3>
          </header>
          <div className="quobrix-caption-tiles">
            {saved.map(({ id, name, presentation }) => {
              // The entry brings the store's state along as its list, so that the menu and the
              // rename field get what they work on together with the id and name.
              const entry = { id, name, list: SavedCaptionStyleStore.getState() }
              // The field takes the place of the tile until renaming ends, which clears the id and
              // brings the tile back.
              if (id === renamedId) {
                return <SavedPresetRenameField key={id} saved={entry} onEnd={() => setRenamedId(null)} />
              }
              return (
                // biome-ignore lint/a11y/noStaticElementInteractions: the tile inside is the control.
                <div
                  key={id}
                  onContextMenu={(event) => {
                    // Keeps the browser's own context menu from opening over this one.
                    event.preventDefault()
                    setMenu({ at: { x: event.clientX, y: event.clientY }, saved: entry })
                  }}
                >
                  {tileOf(presentation, name, '')}
                </div>
              )
            })}
          </div>
        </section>
      )}
      <SavedPresetMenu request={menu} onRename={setRenamedId} onClose={() => setMenu(null)} />
      {codeLooks}
      <section aria-label={translate('captionEditor.builtInStyles')}>
        <header>
          <h3>{translate('captionEditor.builtInStyles')}</h3>
          <StyleFilter value={filter} onChange={setFilter} />
        </header>
        <div className="quobrix-caption-tiles">
          {builtIn.map(({ look, recipe }) =>
            tileOf(look, captionStyleName(recipe), captionStyleDescription(recipe)),
          )}
        </div>
      </section>
    </div>
  )
}

/**
 * The choice lives in the gallery, which builds its list from it. For "all" the data attribute is
 * undefined and so left out altogether, which matters to styles that test for its presence.
 */
function StyleFilter({ value, onChange }: { value: Filter; onChange(filter: Filter): void }) {
  const translate = useTranslate()
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        className="quobrix-caption-filter"
        aria-label={translate('captionEditor.filter')}
        data-filtered={value !== 'all' || undefined}
      >
        <FilterIcon size={12} />
        {translate(`captionEditor.families.${value}`)}
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuChoices
          value={value}
          options={FILTERS.map((filter) => [filter, translate(`captionEditor.families.${filter}`)])}
          onChange={onChange}
        />
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

interface CaptionStyleTileProps {
  look: CaptionPresentation
  label: string
  description?: string
  /** Shows how this word comes rather than how the look's own sample looks. */
  arriving?: string
  isSelected: boolean
  isBusy?: boolean
  isDisabled?: boolean
  onChoose(look: CaptionPresentation): void
}

/** Says a sample in its look, and plays it under the pointer. */
export function CaptionStyleTile(props: CaptionStyleTileProps) {
  // The arriving word is left without a default, because undefined is what chooses the look's own
  // sample.
  const { look, label, description = '', arriving, isSelected, isBusy, isDisabled, onChoose } = props
  const [isActive, setActive] = useState(false)
  // An arriving word gets a stage of 200 by 90 around the middle of the canvas (540 + 100 = 640,
  // 315 + 45 = 360) and rests at 0.08 s, frame 2 of 30 a second. A sample of several words rests
  // at 0.4 × 1.9 = 0.76 s, frame 23, near the end of its second word, which runs from 12 to 24.
  const { layer, stage, restFrame } = useMemo(
    () =>
      captionLookStage({
        presentation: look,
        ...(arriving !== undefined && { text: arriving, rect: ONE_WORD, rest: 'motion' as const }),
      }),
    [look, arriving],
  )
  return (
    <button
      type="button"
      className="quobrix-caption-tile"
      aria-label={label}
      aria-pressed={isSelected}
      aria-busy={isBusy || undefined}
      data-tooltip={description}
      disabled={isDisabled}
      onClick={() => onChoose(look)}
      onPointerEnter={() => setActive(true)}
      onPointerLeave={() => setActive(false)}
    >
      <CaptionLayerView layer={layer} stage={stage} frame={restFrame} live={isActive} />
      {isSelected && <CheckIcon className="quobrix-caption-check" size={12} strokeWidth={2.5} />}
      <span data-tooltip="">{label}</span>
    </button>
  )
}

/** One caption on a small stage of its own. */
function CaptionLayerView({ layer, stage, frame, live = false }: CaptionLayerViewProps) {
  // Null while the pointer is away, so no film is mounted for the tiles at rest.
  const playedFrame = useHoverClock(live)
  const size: Size = { width: stage.width, height: stage.height }
  const { item } = layer
  // The item goes in whole because captionLookStage gives the same id to each caption it makes. A
  // name made from the id alone would be shared by different looks.
  const name = `caption ${frame} ${JSON.stringify([size, item])}`
  return (
    <span className="quobrix-caption-stage" style={{ aspectRatio: `${size.width} / ${size.height}` }}>
      <DrawnPicture name={name} draw={() => drawStage(stage, layer, frame, size)} />
      {playedFrame !== null && (
        <LayerFilm stage={stage} frame={playedFrame} size={size} makeLayer={() => layer} />
      )}
    </span>
  )
}
