/*
 * Renders the buttons in a track's header that turn it off, lock it, put it back in sync and solo
 * it. The component keeps no state: flags come in as props, and each press calls a handler whose
 * effect shows when the props change. The buttons share TrackSwitch, which shields the header from
 * their presses.
 */
import { Eye, EyeOff, Headphones, Lock, LockOpen, Unlink2, Volume2, VolumeX } from 'lucide'
import type { TextIn } from '@/base/translate'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'

const LockedIcon = createIcon(Lock, 'LockedIcon')
const UnlockedIcon = createIcon(LockOpen, 'UnlockedIcon')
const NotInSyncIcon = createIcon(Unlink2, 'NotInSyncIcon')
const ShownIcon = createIcon(Eye, 'ShownIcon')
const HiddenIcon = createIcon(EyeOff, 'HiddenIcon')
const AudibleIcon = createIcon(Volume2, 'AudibleIcon')
const MutedIcon = createIcon(VolumeX, 'MutedIcon')
const SoloIcon = createIcon(Headphones, 'SoloIcon')

export interface TrackSwitchesProps {
  trackName: string
  isLocked: boolean
  isSyncLocked: boolean
  /**
   * One flag for both sorts of track: it shows as muted where isAudioOnly is set and as hidden
   * elsewhere.
   */
  isDisabled: boolean
  isSolo: boolean
  isAudioOnly: boolean
  onToggleLock(): void
  onToggleSyncLock(): void
  onToggleDisabled(): void
  onToggleSolo(): void
}

/** Sync lock shows only where it is off; the track's menu changes it back and forth. */
export function TrackSwitches(props: TrackSwitchesProps) {
  const translate = useTranslate()
  const { trackName, isLocked, isSyncLocked, isDisabled, isSolo, isAudioOnly } = props
  // The pair is in the order enabled, disabled.
  const [on, off] = isAudioOnly ? [AudibleIcon, MutedIcon] : [ShownIcon, HiddenIcon]
  // The icon shows the present state, while the label names what a press will do: a locked track
  // has the closed lock and the label for unlocking.
  const text = (name: TextIn<'timeline.trackHeader'>) => translate(`timeline.trackHeader.${name}`)
  // The sync switch is rendered only while sync lock is off, so its isOn is constant and it
  // disappears once a press has turned the lock on.
  return (
    <div className="quobrix-track-controls">
      <TrackSwitch
        icon={isDisabled ? off : on}
        trackName={trackName}
        label={text(isDisabled ? 'enableTrack' : 'disableTrack')}
        isOn={isDisabled}
        onPress={props.onToggleDisabled}
      />
      <TrackSwitch
        icon={isLocked ? LockedIcon : UnlockedIcon}
        trackName={trackName}
        label={text(isLocked ? 'unlockTrack' : 'lockTrack')}
        isOn={isLocked}
        onPress={props.onToggleLock}
      />
      {!isSyncLocked && (
        <TrackSwitch
          icon={NotInSyncIcon}
          trackName={trackName}
          label={text('enableSyncLock')}
          isOn
          onPress={props.onToggleSyncLock}
        />
      )}
      <TrackSwitch
        icon={SoloIcon}
        trackName={trackName}
        label={text(isSolo ? 'unsoloTrack' : 'soloTrack')}
        isOn={isSolo}
        onPress={props.onToggleSolo}
      />
    </div>
  )
}

/**
 * Stops pointer presses and double clicks from reaching handlers around the button, where a press
 * could choose or drag the track; the click itself still runs onPress. The accessible name
 * includes the track's, as the same buttons recur on every header. The icon is renamed with a
 * capital because JSX takes a lowercase name for an HTML tag.
 */
function TrackSwitch({
  icon: Icon,
  trackName,
  label,
  isOn,
  onPress,
}: {
  icon: IconComponent
  trackName: string
  label: string
  isOn: boolean
  onPress(): void
}) {
  return (
    <button
      type="button"
      aria-label={`${label}, ${trackName}`}
      aria-pressed={isOn}
      data-tooltip={label}
      onPointerDown={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
      onClick={onPress}
    >
      <Icon size={14} />
    </button>
  )
}
