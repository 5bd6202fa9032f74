import { Activity, Blend, Contrast, Diamond, Sparkle } from 'lucide'
import { useStore } from '@/base/use-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { TimelineItem } from '@/document/records'
import { shaderIdOfEffectType } from '@/document/values/custom-shader'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { hasAnyKeyframes, speedText } from './clip-badges'

const KeyframesIcon = createIcon(Diamond, 'KeyframesIcon')
const MotionIcon = createIcon(Activity, 'MotionIcon')
const MaskIcon = createIcon(Contrast, 'MaskIcon')
const ShaderIcon = createIcon(Blend, 'ShaderIcon')
const AgentIcon = createIcon(Sparkle, 'AgentIcon')

/** What is special about a clip, at the end of its label row. */
export function ClipIndicators({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  const isKeyed = useStore(KeyframesStore, (state) => hasAnyKeyframes(state.keyframesByItemId.get(item.id)))
  const text = (name: string, defaultValue: string) =>
    translate(`timeline.clipIndicators.${name}`, { defaultValue })
  const hasMotion = Boolean(item.motionModifiers?.length || item.motionLayers?.length)
  const hasShader = item.effects?.some(({ effect }) => shaderIdOfEffectType(effect.gpuEffectType))
  const icons = [
    isKeyed && { Icon: KeyframesIcon, title: text('keyframes', 'Has keyframes') },
    hasMotion && { Icon: MotionIcon, title: text('motion', 'Moves by itself') },
    item.type === 'shape' && item.isMask && { Icon: MaskIcon, title: text('mask', 'Masks what lies below') },
    hasShader && { Icon: ShaderIcon, title: text('shader', 'Has a custom shader') },
    item.ownership?.madeByAgent && { Icon: AgentIcon, title: text('madeByAgent', 'Made by the assistant') },
  ].filter((icon) => typeof icon === 'object')
  const speed = speedText(item)
  if (icons.length === 0 && !speed && !item.isReversed) return null
  return (
    <span className="quobrix-clip-badges">
      {item.isReversed && (
        <span data-conform={item.reverseConformStatus} title={text('reversed', 'Plays backward')}>
          REV
        </span>
      )}
      {speed && <span>{speed}</span>}
      {icons.map(({ Icon, title }) => (
        <span key={title} title={title}>
          <Icon size={10} />
        </span>
      ))}
    </span>
  )
}
