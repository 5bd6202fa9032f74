/*
 * Puts the same three parts of an effect list into one of two frames: a property section for the
 * sidebar, or a panel with its own header for the dock and the popover. The parts arrive as
 * finished nodes, so nothing about the effects themselves is decided here.
 */
import { Sparkles } from 'lucide'
import type { ReactNode } from 'react'
import { createIcon } from '@/ui/kit/icon'
import './effects-section.css'
import { PropertySection } from './property-rows'

const EffectsIcon = createIcon(Sparkles, 'EffectsIcon')

interface EffectsSectionProps {
  layout: 'sidebar' | 'dock' | 'popover'
  title: string
  /**
   * Used by the sidebar only; the other layouts have nothing to fold.
   */
  defaultOpen?: boolean
  addEffectControls: ReactNode
  effectList: ReactNode
  /**
   * Drawn after the list without any test, so the caller decides when it is there.
   */
  emptyState: ReactNode
}

/** The frame of an effect list: a section of the inspector, or a panel of its own. */
export function EffectsSection(props: EffectsSectionProps) {
  const { layout, title, defaultOpen, addEffectControls, effectList, emptyState } = props
  if (layout === 'sidebar') {
    return (
      <PropertySection title={title} defaultOpen={defaultOpen}>
        {addEffectControls}
        {effectList}
        {emptyState}
      </PropertySection>
    )
  }
  // Only the dock shows the title as a heading; in a popover it is present just as the accessible
  // name.
  return (
    <section className="quobrix-effects-panel" aria-label={title}>
      <header>
        {layout === 'dock' && (
          <h3>
            <EffectsIcon />
            {title}
          </h3>
        )}
        {addEffectControls}
      </header>
      <div>
        {effectList}
        {emptyState}
      </div>
    </section>
  )
}
