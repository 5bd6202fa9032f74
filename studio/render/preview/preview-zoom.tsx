/*
 * Shows the preview's zoom as a button with a menu of presets, steps the zoom by a factor, and
 * draws a badge for the shuttle speed. The zoom lives in `PlaybackStore`: the stepping function
 * and the menu both write it there, and the menu reads it back for its label. A preset names the
 * fitted view `'fit'`, while the store holds −1 for it, so the hook and the menu translate between
 * the two. The badge takes all it shows from its props.
 */
import * as Menu from 'radix-ui/dropdown-menu'
import { useRef, useSyncExternalStore } from 'react'
import { markAsLandmark } from '@/base/floating-landmark'
import { interfaceLanguage, onLanguageChange, translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { PlaybackStore } from '@/document/core/playback-store'
import './preview-zoom.css'

export interface ZoomPreset {
  label: string
  /** A scale, 1 is 100 %. */
  value: number | 'fit'
}

/**
 * Negative, so it can't collide with a real scale; stepping never yields it either, as its result
 * is at least 0.1.
 */
const FIT = -1
const ZOOM_STEP = 1.2
const SMALLEST_ZOOM = 0.1
const LARGEST_ZOOM = 2
const SCALES = [0.25, 0.5, 0.75, 1, 1.5, 2]

const inPercent = (scale: number) => `${Math.round(scale * 100)}%`
const toTwoDecimals = (scale: number) => Math.round(scale * 100) / 100

export interface PreviewZoom {
  /** −1 fits the picture. */
  zoom: number
  setZoom(scale: number): void
  zoomPresets: readonly ZoomPreset[]
  handlePresetZoom(preset: ZoomPreset): void
}

/** From the scale that the picture is shown in, as a fitted one has no other. */
export function stepPreviewZoom(direction: 'in' | 'out', scale: number): void {
  // From 1, a step in gives 1.2 and a step out 0.83. The limits apply after rounding, so 1.8 goes
  // to 2.16 and ends at 2.
  const next = toTwoDecimals(direction === 'in' ? scale * ZOOM_STEP : scale / ZOOM_STEP)
  PlaybackStore.getState().setZoom(Math.min(LARGEST_ZOOM, Math.max(SMALLEST_ZOOM, next)))
}

function usePreviewZoom(): PreviewZoom {
  // The value is dropped; the subscription alone matters, as it renders the labels anew when the
  // language changes.
  useSyncExternalStore(onLanguageChange, interfaceLanguage)
  const zoom = useStore(PlaybackStore, (playback) => playback.zoom)
  const { setZoom } = PlaybackStore.getState()
  return {
    zoom,
    setZoom,
    zoomPresets: [
      { label: translate('preview.zoom.auto'), value: 'fit' },
      ...SCALES.map((value) => ({ label: inPercent(value), value })),
    ],
    handlePresetZoom: ({ value }) => setZoom(value === 'fit' ? FIT : value),
  }
}

export function PreviewZoomMenu() {
  const { zoom, zoomPresets, handlePresetZoom } = usePreviewZoom()
  const button = useRef<HTMLButtonElement>(null)
  // A stepped zoom such as 1.2 matches no preset; then no entry is marked and the label falls back
  // to "120%".
  const isChosen = ({ value }: ZoomPreset) => value === (zoom === FIT ? 'fit' : zoom)
  const label = zoomPresets.find(isChosen)?.label ?? inPercent(zoom)
  return (
    <Menu.Root modal={false}>
      <Menu.Trigger
        ref={button}
        className="quobrix-preview-zoom"
        data-tooltip={translate('preview.zoom.tooltip', { label })}
        aria-label={translate('preview.zoom.ariaLabel', {
          label,
        })}
        onKeyDown={(event) => {
          // Keeps Space from opening the menu: Radix skips its own key handling once the default
          // is prevented. Enter and the down arrow still open it.
          if (event.key === ' ') event.preventDefault()
        }}
      >
        {label}
      </Menu.Trigger>
      <Menu.Portal>
        <Menu.Content
          ref={markAsLandmark}
          className="quobrix-preview-zoom-menu"
          sideOffset={4}
          collisionPadding={8}
          // The menu gives the focus back to the button; without it, Space plays the timeline again.
          onCloseAutoFocus={() => requestAnimationFrame(() => button.current?.blur())}
        >
          {zoomPresets.map((preset) => (
            <Menu.Item
              key={preset.value}
              data-chosen={isChosen(preset) || undefined}
              onSelect={() => handlePresetZoom(preset)}
            >
              {preset.label}
            </Menu.Item>
          ))}
        </Menu.Content>
      </Menu.Portal>
    </Menu.Root>
  )
}

/** The speed while the timeline is shuttled with J and L. */
export function ShuttleIndicator({
  active,
  playbackRate,
  className = '',
}: {
  active: boolean
  playbackRate: number
  className?: string
}) {
  // A rate of 0 has no direction to show, so it hides the badge even while `active`. For −2 the
  // label reads "Reverse shuttle 2x".
  if (!active || playbackRate === 0) return null
  const isBackward = playbackRate < 0
  const rate = Math.abs(playbackRate)
  const label = `${isBackward ? 'Reverse' : 'Forward'} shuttle ${rate}x`
  return (
    <output
      className={`quobrix-shuttle ${className}`}
      data-fast={rate > 1 || undefined}
      aria-label={label}
      title={label}
    >
      <kbd>{isBackward ? 'J' : 'L'}</kbd>
      <span aria-hidden="true">{isBackward ? '◀' : '▶'}</span>
      {`${rate}×`}
    </output>
  )
}
