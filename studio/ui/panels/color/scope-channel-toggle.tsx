/*
 * Offers the channel modes as a row of buttons and marks the current one as pressed. It keeps no
 * state: a click shows only once the parent passes the new mode back.
 */
import type { CSSProperties } from 'react'
import './scope-channel-toggle.css'
import type { ChannelMode } from './scope-drawing'

/**
 * In the order of the buttons. The accent goes to the stylesheet as the custom property
 * `--channel`, which needs the cast below.
 */
const CHANNELS: readonly { mode: ChannelMode; label: string; accent: string }[] = [
  { mode: 'rgb', label: 'RGB', accent: '#888888' },
  { mode: 'r', label: 'R', accent: '#ff6666' },
  { mode: 'g', label: 'G', accent: '#66cc66' },
  { mode: 'b', label: 'B', accent: '#6688ff' },
  { mode: 'luma', label: 'Y', accent: '#ccccaa' },
]

export function ScopeChannelToggle({
  mode,
  onChange,
}: {
  mode: ChannelMode
  onChange(mode: ChannelMode): void
}) {
  return (
    <div className="quobrix-scope-channels">
      {CHANNELS.map((channel) => (
        <button
          key={channel.mode}
          type="button"
          aria-pressed={channel.mode === mode}
          style={{ '--channel': channel.accent } as CSSProperties}
          onClick={() => onChange(channel.mode)}
        >
          {channel.label}
        </button>
      ))}
    </div>
  )
}
