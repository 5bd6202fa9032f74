/*
 * A button to play or pause, and the position beside the duration, for a player that the caller
 * owns. Nothing is stored here: a press calls the player's `toggle`, and the icon, label and
 * position follow what the player reports.
 */
import { Pause, Play } from 'lucide'
import type { ReactNode } from 'react'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { formatDecimals } from '@/ui/kit/number-text'
import { useTranslate } from '@/ui/kit/use-translate'
import type { SoundPlayer } from './use-sound-player'

const PlayIcon = createIcon(Play, 'PlayIcon')
const PauseIcon = createIcon(Pause, 'PauseIcon')

interface SoundControlsProps {
  player: SoundPlayer
  /**
   * Seconds of the whole sound. `SampleEditor` passes the full length even when a shorter part is
   * kept.
   */
  duration: number
  variant: 'outline' | 'secondary'
  /** Between the button and the times. */
  children?: ReactNode
}

export function SoundControls({ player, duration, variant, children }: SoundControlsProps) {
  const translate = useTranslate()
  const { isPlaying, position, toggle } = player
  return (
    <>
      <IconButton
        icon={isPlaying ? PauseIcon : PlayIcon}
        variant={variant}
        size="icon-sm"
        label={translate(`voiceClone.${isPlaying ? 'pause' : 'play'}`)}
        onClick={toggle}
      />
      {children}
      <span>
        {formatDecimals(position, 1)} / {formatDecimals(duration, 1)}s
      </span>
    </>
  )
}
