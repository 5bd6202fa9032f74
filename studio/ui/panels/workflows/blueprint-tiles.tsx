/*
 * Draws blueprints as a list of tiles, each with a button to choose it and, if the caller allows
 * it, one to delete it. BlueprintTiles settles the layout and hands the remaining props unchanged
 * to each tile. A tile tracks whether the pointer is over it and passes that to BlueprintPreview,
 * which lays a film after the still picture for that time.
 */
import { Trash2 } from 'lucide'
import { useState } from 'react'
import type { Blueprint } from '@/creation/records'
import { Button } from '@/ui/kit/button'
import { attachFadingStrip } from '@/ui/kit/fading-strip'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import './blueprint-tiles.css'

const DeleteIcon = createIcon(Trash2, 'DeleteIcon')

interface BlueprintTilesProps {
  blueprints: readonly Blueprint[]
  onChoose(blueprint: Blueprint): void
  /**
   * Without this callback the tiles have no delete button.
   */
  onDelete?(blueprint: Blueprint): void
  /** px */
  height: number
  /** One line that scrolls sideways. */
  row?: boolean
  /**
   * Counts as true when left out. When false, the description moves from the tile's text into its
   * tooltip.
   */
  detailed?: boolean
  disabled?: boolean
}

/** Ways to begin, each with a picture of what comes out. */
export function BlueprintTiles({ blueprints, row = false, ...tile }: BlueprintTilesProps) {
  const translate = useTranslate()
  // In a row, the list element goes to attachFadingStrip and its result is handed back to React as
  // the result of the ref; in the other layout nothing is attached.
  return (
    <ul
      ref={(list) => (row && list ? attachFadingStrip(list) : undefined)}
      className={row ? 'quobrix-blueprint-tiles quobrix-tab-scroller' : 'quobrix-blueprint-tiles'}
      data-testid="blueprint-tiles"
      data-row={row || undefined}
      aria-label={translate('composer.blueprintsLabel')}
    >
      {blueprints.map((blueprint) => (
        <li key={blueprint.id}>
          <BlueprintTile blueprint={blueprint} {...tile} />
        </li>
      ))}
    </ul>
  )
}

/**
 * The list uses up blueprints and row itself; everything else is spread onto each tile, so a new
 * shared prop needs adding only to BlueprintTilesProps.
 */
type BlueprintTileProps = Omit<BlueprintTilesProps, 'blueprints' | 'row'> & { blueprint: Blueprint }

function BlueprintTile(props: BlueprintTileProps) {
  const { blueprint, onChoose, onDelete, height, detailed = true, disabled } = props
  const translate = useTranslate()
  // Set from the wrapping div, so moving from the tile's main button to its delete button does not
  // stop the film.
  const [isPointedAt, setIsPointedAt] = useState(false)
  const { id, name, description, source } = blueprint
  // Studio blueprints find their pictures by id: "intro" leads to /quickstarts/intro. Others show
  // the capital first letter of their name, "trailer" giving "T".
  return (
    <div
      className="quobrix-blueprint-tile"
      onPointerEnter={() => setIsPointedAt(true)}
      onPointerLeave={() => setIsPointedAt(false)}
    >
      <button
        type="button"
        disabled={disabled}
        onClick={() => onChoose(blueprint)}
        data-tooltip={detailed ? undefined : description}
      >
        <span style={{ height }}>
          {source === 'studio' ? (
            <BlueprintPreview src={`/quickstarts/${id}`} playing={isPointedAt} />
          ) : (
            <span className="quobrix-blueprint-sign">{name.slice(0, 1).toUpperCase()}</span>
          )}
        </span>
        <strong>{name}</strong>
        {detailed && description && <small>{description}</small>}
      </button>
      {onDelete && (
        <Button
          variant="secondary"
          size="icon-xs"
          disabled={disabled}
          aria-label={`${translate('common.delete')}: ${name}`}
          data-tooltip={translate('common.delete')}
          onClick={() => onDelete(blueprint)}
        >
          <DeleteIcon />
        </Button>
      )}
    </div>
  )
}

/** A still, and its film while it plays; `src` names both without their endings. */
function BlueprintPreview({ src, playing }: { src: string; playing: boolean }) {
  // The motion preference is read during render and not watched, so a change counts from the next
  // render. The video is removed when playing ends and starts afresh next time, while the picture
  // stays mounted throughout.
  const isStill = !playing || matchMedia('(prefers-reduced-motion: reduce)').matches
  return (
    <>
      <img src={`${src}.jpg`} alt="" draggable={false} />
      {!isStill && (
        // biome-ignore lint/a11y/noAriaHiddenOnFocusable: without controls it takes no focus.
        <video
          src={`${src}.webm`}
          poster={`${src}.jpg`}
          data-testid="blueprint-preview-loop"
          aria-hidden="true"
          muted
          loop
          autoPlay
          playsInline
        />
      )}
    </>
  )
}
