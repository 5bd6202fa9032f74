/*
 * Measures the shaking of a clip and edits the settings that smooth it. `steadyPatch` turns a clip
 * and its settings into the patch to store, and all edits here are committed as `STABILIZE_CLIP`.
 * Settings and measuring are shown independently: the first need `stabilization`, while the start
 * button appears as long as the clip has no camera path.
 */
import { useState } from 'react'
import { keysIn, type TextIn } from '@/base/translate'
import type { StabilisationSettings, VideoItem } from '@/document/records'
import { hasCameraPath, steadyPatch } from '@/executor/tracking/steady-clip'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { stabilizeClip } from '../../tracking/footage-actions'
import { ChoiceRow } from '../choice-rows'
import { PlainNumberRow } from '../plain-number-row'
import { commitPatch } from '../property-edits'
import { PropertySection } from '../property-rows'

/**
 * Each `field` is both the settings key that is written and part of the key of its title. The
 * values come as pairs of value and text key.
 */
const CHOICES = [
  { field: 'mode', values: keysIn('tracking.steady.mode', ['smooth', 'locked']) },
  { field: 'crop', values: keysIn('tracking.steady.crop', ['auto', 'none']) },
] as const

/** Takes the shaking out of a clip. */
export function StabilizationSection({ item }: { item: VideoItem }) {
  const translate = useTranslate()
  const [isMeasuring, setMeasuring] = useState(false)
  const { stabilization } = item
  const say = (name: TextIn<'tracking.steady'>) => translate(`tracking.steady.${name}`)
  // Lays the change over the settings of the clip passed in, so the other fields survive. The clip
  // must already have settings, which holds for the rows below because they are rendered only
  // then.
  const patchOf = (clip: VideoItem, change: Partial<StabilisationSettings>) =>
    steadyPatch(clip, { ...clip.stabilization!, ...change })
  const write = (change: Partial<StabilisationSettings>) =>
    commitPatch([item.id], (clip) => patchOf(clip as VideoItem, change), 'STABILIZE_CLIP')
  // The flag disables the button, so that a second measurement cannot be started from here
  // meanwhile. It is cleared whether the first succeeds or fails.
  const measure = () => {
    setMeasuring(true)
    void stabilizeClip(item.id).finally(() => setMeasuring(false))
  }
  // Removing passes `undefined` as settings to `steadyPatch`, rather than a change laid over the
  // old ones.
  return (
    <PropertySection title={say('title')} defaultOpen={stabilization !== undefined}>
      {stabilization && (
        <>
          <PlainNumberRow
            items={[item]}
            label={say('strength')}
            unit="%"
            min={0}
            max={100}
            command="STABILIZE_CLIP"
            read={(clip) => clip.stabilization?.strength}
            patchOf={(clip, strength) => patchOf(clip, { strength })}
          />
          {CHOICES.map(({ field, values }) => (
            <ChoiceRow<string>
              key={field}
              label={say(`${field}.title`)}
              value={stabilization[field]}
              options={values.map(([value, key]) => [value, translate(key)])}
              onChange={(value) => write({ [field]: value })}
            />
          ))}
          <Button
            variant="secondary"
            size="xs"
            onClick={() => commitPatch([item.id], (clip) => steadyPatch(clip, undefined), 'STABILIZE_CLIP')}
          >
            {say('remove')}
          </Button>
        </>
      )}
      {!hasCameraPath(item) && (
        <Button variant="secondary" size="xs" disabled={isMeasuring} onClick={measure}>
          {say(isMeasuring ? 'measuring' : 'start')}
        </Button>
      )}
    </PropertySection>
  )
}
