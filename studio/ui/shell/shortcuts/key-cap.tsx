import type { KeySpec } from './keyboard-rows'

interface KeyCapProps {
  keySpec: KeySpec
  isActive?: boolean
  /** A modifier, which shows what the keys do together with it. */
  isLayerKey?: boolean
  displayLabel?: string | null
  ariaLabel?: string
  /** What the key does; also written on it where there is room. */
  tooltip?: string
  onClick?(): void
  onMouseEnter?(): void
  onMouseLeave?(): void
}

/** One key of the drawn keyboard. */
export function KeyCap({ keySpec, isActive, isLayerKey, displayLabel, tooltip, ...rest }: KeyCapProps) {
  const { isGap, width = 1, label, token } = keySpec
  const style = { gridColumnEnd: `span ${width * 4}` }
  if (isGap) return <span style={style} />
  const face = (
    <>
      <span>{displayLabel ?? label}</span> {tooltip && <small>{tooltip}</small>}
    </>
  )
  const { ariaLabel, onClick, onMouseEnter, onMouseLeave } = rest
  if (!token || !onClick) {
    return (
      <span className="quobrix-keycap" style={style} aria-hidden="true">
        {face}
      </span>
    )
  }
  return (
    <button
      type="button"
      className="quobrix-keycap"
      style={style}
      aria-label={ariaLabel}
      aria-pressed={isActive ?? false}
      data-layer-key={isLayerKey || undefined}
      data-used={tooltip !== undefined || undefined}
      data-tooltip={tooltip}
      data-tooltip-side="top"
      onClick={onClick}
      onMouseEnter={onMouseEnter}
      onMouseLeave={onMouseLeave}
    >
      {face}
    </button>
  )
}
