/*
 * Renders the small badges of one clip as DOM elements, from the clip's own fields and from
 * whether the keyframes store holds keys for it. When nothing applies, it renders nothing at all.
 * The keyframe and motion badges are buttons that settle the selection first and then show a
 * panel, while the others just carry a translated tooltip. The speed text also listens to the edit
 * session, so that it can step aside during a stretch.
 */
import { Activity, Blend, Contrast, Diamond, Sparkle } from 'lucide'
import type { ReactNode } from 'react'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { shaderIdOfEffectType } from '@/document/values/custom-shader'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { EditorLayoutStore } from '@/ui/shell/editor/layout-store'
import { hasAnyKeyframes, speedText } from './clip-badges'
import { EditSessionStore } from './edit-session'

const KeyframesIcon = createIcon(Diamond, 'KeyframesIcon')
const MotionIcon = createIcon(Activity, 'MotionIcon')
const MaskIcon = createIcon(Contrast, 'MaskIcon')
const ShaderIcon = createIcon(Blend, 'ShaderIcon')
const AgentIcon = createIcon(Sparkle, 'AgentIcon')

/** What is special about a clip, at the end of its label row. */
export function ClipIndicators({ item }: { item: TimelineItem }) {
  // The selector answers with a boolean rather than the keyframes, so its value stays the same
  // while keys are merely moved or edited.
  const isKeyed = useStore(KeyframesStore, (state) => hasAnyKeyframes(state.keyframesByItemId.get(item.id)))
  const hasMotion = Boolean(item.motionModifiers?.length || item.motionLayers?.length)
  const hasShader = item.effects?.some(({ effect }) => shaderIdOfEffectType(effect.gpuEffectType))
  const isMask = item.type === 'shape' && item.isMask
  // Presence counts here, not the value: whatever is stored under madeByAgent, even something
  // falsy, brings the badge.
  const isByAgent = item.ownership?.madeByAgent !== undefined
  const speed = speedText(item)
  // Has to stay behind the useStore call, as hooks must run in the same order at each render.
  if (!(isKeyed || hasMotion || hasShader || isMask || isByAgent || speed || item.isReversed)) return null
  return (
    <span className="quobrix-clip-badges">
      {item.isReversed && (
        <Badge name="reversed" conform={item.reverseConformStatus}>
          REV
        </Badge>
      )}
      {speed && <Speed itemId={item.id} text={speed} />}
      {isKeyed && (
        <Badge name="keyframes" onPress={() => toggleKeyframesOf(item.id)}>
          <KeyframesIcon size={10} />
        </Badge>
      )}
      {hasMotion && (
        <Badge name="motion" onPress={() => inspect(item.id)}>
          <MotionIcon size={10} />
        </Badge>
      )}
      {isMask && (
        <Badge name="mask">
          <MaskIcon size={10} />
        </Badge>
      )}
      {hasShader && (
        <Badge name="shader">
          <ShaderIcon size={10} />
        </Badge>
      )}
      {isByAgent && (
        <Badge name="madeByAgent">
          <AgentIcon size={10} />
        </Badge>
      )}
    </span>
  )
}

/** While a clip is stretched, its new speed stands large on it. */
function Speed({ itemId, text }: { itemId: string; text: string }) {
  // Both conditions are needed: another clip being stretched, or this one being edited in a
  // different mode, leaves the text in place.
  const isStretched = useStore(
    EditSessionStore,
    ({ edit }) => edit?.itemId === itemId && edit.mode === 'stretch',
  )
  return isStretched ? null : <span>{text}</span>
}

interface BadgeProps {
  name: TextIn<'timeline.clipIndicators'>
  /**
   * Reaches the DOM as data-conform on the plain form; the button form does not use it.
   */
  conform?: string
  /**
   * Its presence turns the badge from a span into a button.
   */
  onPress?(): void
  children: ReactNode
}

function Badge({ name, conform, onPress, children }: BadgeProps) {
  const translate = useTranslate()
  const title = translate(`timeline.clipIndicators.${name}`)
  if (onPress) {
    return (
      <button
        type="button"
        tabIndex={-1}
        title={title}
        onPointerDown={(event) => event.stopPropagation()}
        onClick={(event) => {
          // Together with the stopped pointerdown, this keeps a press on the badge from also
          // counting as a press on the clip around it.
          event.stopPropagation()
          onPress()
        }}
      >
        {children}
      </button>
    )
  }
  return (
    <span title={title} data-conform={conform}>
      {children}
    </span>
  )
}

/** Opens the keyframe editor with the clip, or closes it again. */
function toggleKeyframesOf(itemId: string): void {
  // With the panel open for clip A, a press on B's badge selects B and leaves the panel open; a
  // second press closes it and keeps the selection. A clip that is one of several selected counts
  // as shown too.
  const { editKeyframePanelOpen, selectedItemIdSet, selectItems } = SelectionStore.getState()
  const isShown = editKeyframePanelOpen && selectedItemIdSet.has(itemId)
  if (!isShown) selectItems([itemId])
  SelectionStore.setState({ editKeyframePanelOpen: !isShown })
}

/** Its behaviours stand in the inspector. */
function inspect(itemId: string): void {
  SelectionStore.getState().selectItems([itemId])
  EditorLayoutStore.getState().showInspector()
}
