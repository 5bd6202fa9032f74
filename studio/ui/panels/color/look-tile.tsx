/*
 * Renders one look as a toggle button, with the sample drawn plain on a canvas and a graded image
 * of it on top of that markup. The look becomes a list of one effect, which the grading hook turns
 * into an image source; until that exists only the plain picture is there. Hover is owned by the
 * parent: pointer and focus events report it, and it returns as a prop that drives the wipe.
 */
import { useEffect, useMemo, useRef } from 'react'
import { IN_MEMORY } from '@/base/canvas-pool'
import { gradeOfLook, LOOK_EFFECT_TYPE, type Look } from '@/effects/color/looks'
import { useTranslate } from '@/ui/kit/use-translate'
import { useBeforeAfterWipe } from '../presets/before-after-wipe'
import { GRADED_TILE, useGradedPicture } from './graded-pictures'
import './look-tile.css'

interface LookTileProps {
  look: Look
  /** What the look is shown on. */
  sample: OffscreenCanvas | null
  selected: boolean
  hovered: boolean
  onHoverChange(isHovered: boolean): void
  onSelect(): void
}

/** Shows the look on the clip's own picture; under the pointer, beside the picture as it is. */
export function LookTile({ look, sample, selected, hovered, onHoverChange, onSelect }: LookTileProps) {
  const translate = useTranslate()
  const original = useRef<HTMLCanvasElement>(null)
  const processed = useRef<HTMLSpanElement>(null)
  const divider = useRef<HTMLElement>(null)
  // Memoized so that the grading hook gets a new list only with a new look, not with every render
  // that a hover causes.
  const effects = useMemo(
    () => [
      {
        id: look.id,
        effect: {
          type: 'gpu-effect' as const,
          gpuEffectType: LOOK_EFFECT_TYPE,
          params: gradeOfLook(look),
        },
      },
    ],
    [look],
  )
  const graded = useGradedPicture(sample, effects)
  useEffect(() => {
    const { width, height } = GRADED_TILE
    // Scales the sample to the tile. While there is no sample, the canvas keeps what was drawn
    // before.
    if (sample) original.current?.getContext('2d', IN_MEMORY)?.drawImage(sample, 0, 0, width, height)
  }, [sample])
  // Held back until the graded image exists, since the wiped element is empty before that.
  useBeforeAfterWipe(hovered && graded !== null, processed, divider)
  const name = translate(look.nameKey)
  // Tells what a click will do, so it changes with the selection, while the accessible name stays
  // the look's own.
  const tooltip = selected
    ? translate('effects.looks.removeTooltip')
    : translate('effects.looks.applyTooltip', { name })
  return (
    <button
      type="button"
      className="quobrix-look-tile"
      aria-pressed={selected}
      aria-label={name}
      data-tooltip={tooltip}
      onPointerEnter={() => onHoverChange(true)}
      onPointerLeave={() => onHoverChange(false)}
      onFocus={() => onHoverChange(true)}
      onBlur={() => onHoverChange(false)}
      onClick={onSelect}
    >
      <span className="quobrix-look-picture">
        <canvas ref={original} {...GRADED_TILE} />
        <span ref={processed}>{graded && <img src={graded} alt="" draggable={false} />}</span>
        <i ref={divider} />
      </span>
      <span>{name}</span>
    </button>
  )
}
