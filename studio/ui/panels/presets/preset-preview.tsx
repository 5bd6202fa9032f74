import type { CSSProperties } from 'react'
import type { PresetThumbnail } from '@/animation/presets/records'
import './preset-preview.css'
import { presetPreviewStyle } from './preset-preview-style'

/** A card that moves as the preset does while it is active; at rest, outlines tell of the way. */
export function PresetPreview({ thumbnail, active }: { thumbnail: PresetThumbnail; active: boolean }) {
  const { variables, ghosts, ramp } = presetPreviewStyle(thumbnail)
  return (
    <span
      className="quobrix-preset-preview"
      data-motion={thumbnail.motion}
      data-ramp={ramp ?? undefined}
      data-active={active || undefined}
      style={variables as CSSProperties}
    >
      {ghosts && (
        <>
          <i data-ghost="far" />
          <i data-ghost="near" />
        </>
      )}
      <b />
    </span>
  )
}
