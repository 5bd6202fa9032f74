/*
 * Shows the settings of one light and leaves out those that its type has no use for. The type
 * lists below decide which groups of rows appear, and the live falloff and the stored shadow
 * switch narrow them further. Type, shadows, reach and orientation go through the light command,
 * which can refuse; colour, falloff and the numbers are edited as properties of the clip.
 */
import { LIGHT_FALLOFFS } from '@quobrix/agent-core/catalogue/discrete-properties'
import { notices } from '@/base/notices'
import type { TextIn } from '@/base/translate'
import type { LightItem, LightType } from '@/document/records'
import { LIGHT_TYPES, type LightRequest, setLight } from '@/scene3d/commands/lights'
import { useTranslate } from '@/ui/kit/use-translate'
import { CatalogueRows } from '../catalogue-rows'
import { ChoiceRow, SwitchRow } from '../choice-rows'
import { useLiveValues } from '../live-values'
import { commitProperties } from '../property-edits'
import { ColorRow } from '../property-fields'
import { PropertySection } from '../property-rows'
import { SteppedChoiceRow } from '../stepped-rows'

/**
 * Types that get the choice of orientation.
 */
const AIMED: readonly LightType[] = ['directional', 'spot']
/**
 * Types that get the shadow switch and, once it is on, the two shadow numbers.
 */
const CASTING: readonly LightType[] = ['directional', 'spot', 'point']
/**
 * Types that get a falloff. A directional light can be aimed and cast shadows, but is missing
 * here, so its rows have no falloff.
 */
const FADING: readonly LightType[] = ['spot', 'point']
const ORIENTATIONS = ['off', 'path', 'point-of-interest'] as const
/**
 * Shown only for an aimed light whose orientation is set to the point of interest.
 */
const POINT_OF_INTEREST = ['pointOfInterestX', 'pointOfInterestY', 'pointOfInterestZ']

export function LightSection({ item }: { item: LightItem }) {
  const translate = useTranslate()
  const itemIds = [item.id]
  // The live value decides which rows show, so they follow the falloff where it changes over time.
  const [falloff = 'none'] = useLiveValues(itemIds, 'falloff')
  // Fields that a light doesn't store count as off.
  const { lightType, castsShadows = false, affectsLayersBelow = false, autoOrient = 'off' } = item.light
  const textOf = (key: TextIn<'scene3d.light'>) => translate(`scene3d.light.${key}`)
  // Only a string is a refusal; any other result passes without a notice.
  const set = (change: LightRequest) => {
    // The composition has no room for another light with shadows.
    if (typeof setLight(item.id, change) === 'string') notices.error(textOf('shadowsRefused'))
  }
  // The rows appear in this order. A spot with smooth falloff and shadows gets all seven; a point
  // light whose falloff is neither `none` nor `smooth`, without shadows, gets the intensity and
  // the radius. Type and value are both checked, because a falloff or shadow setting can be
  // present on a light whose type has no use for it.
  const numbers = [
    'lightIntensity',
    ...(lightType === 'spot' ? ['coneAngle', 'coneFeather'] : []),
    ...(FADING.includes(lightType) && falloff !== 'none' ? ['falloffRadius'] : []),
    ...(FADING.includes(lightType) && falloff === 'smooth' ? ['falloffDistance'] : []),
    ...(CASTING.includes(lightType) && castsShadows ? ['shadowDarkness', 'shadowDiffusion'] : []),
  ]
  // The colour's reset writes white as a property and doesn't go through `set`, so it can't bring
  // up the notice about shadows.
  return (
    <PropertySection title={textOf('title')}>
      <ChoiceRow
        label={textOf('type')}
        value={lightType}
        options={LIGHT_TYPES.map((value) => [value, textOf(`types.${value}`)])}
        onChange={(next) => set({ lightType: next })}
      />
      <ColorRow
        itemIds={itemIds}
        property="lightColor"
        label={textOf('color')}
        onReset={() => commitProperties(itemIds, () => ({ lightColor: '#ffffff' }))}
      />
      {FADING.includes(lightType) && (
        <SteppedChoiceRow
          itemIds={itemIds}
          property="falloff"
          label={textOf('falloff')}
          fallback="none"
          options={LIGHT_FALLOFFS.map((value) => [value, textOf(`falloffs.${value}`)])}
        />
      )}
      <CatalogueRows itemIds={itemIds} properties={numbers} texts="scene3d.light" />
      {CASTING.includes(lightType) && (
        <SwitchRow
          label={textOf('castsShadows')}
          tooltip={textOf('castsShadowsHint')}
          checked={castsShadows}
          onChange={(isOn) => set({ castsShadows: isOn })}
        />
      )}
      <SwitchRow
        label={textOf('affectsLayersBelow')}
        tooltip={textOf('affectsLayersBelowHint')}
        checked={affectsLayersBelow}
        onChange={(isOn) => set({ affectsLayersBelow: isOn })}
      />
      {AIMED.includes(lightType) && (
        <>
          <ChoiceRow
            label={textOf('autoOrient')}
            value={autoOrient}
            options={ORIENTATIONS.map((value) => [value, textOf(`autoOrients.${value}`)])}
            onChange={(next) => set({ autoOrient: next })}
          />
          {autoOrient === 'point-of-interest' && (
            <CatalogueRows itemIds={itemIds} properties={POINT_OF_INTEREST} texts="scene3d.light" />
          )}
        </>
      )}
    </PropertySection>
  )
}
