/*
 * Plays one line of sound along a transport: source players feed a chain of clip graphs with
 * effects and gains, which ends in the given destination. Repeated calls of `fill` move a horizon
 * ahead; each brings the effects up to date, then plans gains, then starts and stops players.
 * Times are seconds of the audio context, and a stage's changes are planned earlier by the latency
 * that follows it. After an edit, `update` keeps the players that still fit; `end` fades out
 * before it stops the players and disposes of the graphs.
 */
import { firstOf, lastOf } from '@/base/known-entries'
import { AudioEffectChain, type RunUp } from '../effects/effect-chain'
import { EFFECT_MIX_PARAMETERS } from '../effects/effects-worklet-messages'
import { duckingGainAt, voicesFor } from '../mixdown/ducking'
import { LineReader } from '../mixdown/line-stream'
import { MIX_RATE } from '../mixdown/mix-format'
import { stageFrameAt } from '../mixdown/segment-time'
import { lineEnd, lineStart, type SoundLine } from '../mixdown/sound-lines'
import type { AudioSegment, DuckingVoice } from '../mixdown/sound-plan'
import { heardEffects, keyedMixes, stageGains } from '../mixdown/sound-stage'
import { ClipGraph } from './clip-graph'
import { GAIN_STEP_SECONDS, nextGainTime, PlannedParam } from './planned-param'
import { LEAD_SECONDS } from './sound-feeds'
import { type LoadWindow, SourcePlayer, soundTimeOf } from './source-player'
import { frameAtTime, type Transport } from './transport'
import { loadStart, WindowFiles } from './window-files'

/** Past the rounding of a time that lies on a cut. */
const INTO_SECONDS = 1e-4
/**
 * A sudden jump of the gate in the middle of a sound would click.
 */
const FADE_SECONDS = 0.005
/**
 * Longer than the fade, so that players and graphs go only after it.
 */
const CLOSING_MS = 50

interface Stage {
  graph: ClipGraph
  gains: readonly [left: PlannedParam, right: PlannedParam]
  /** Of the effects, by their place in the list. */
  mixes: PlannedParam[]
  /** Seconds from this stage's effects and from its gains to the end of the row. */
  effectsLag: number
  lag: number
  /** Settles once the effects have heard what came before. */
  begun?: Promise<void>
}

/** What a player tells its voices. */
export interface HeardPlan {
  ducking: readonly DuckingVoice[]
  /** What is laid on a clip's gain for the moment. */
  liveGainOf(piece: AudioSegment): number
}

/** A line that sounds: its sources play into one row of equalisers, effects and gains. */
export class LineVoice {
  /** The context's second after which it is not heard any more. */
  endTime: number
  private readonly startTime: number
  private readonly context: BaseAudioContext
  /** In the order in which the sound passes them: the clip's, then those of the compound clips around it. */
  private readonly stages: Stage[] = []
  private readonly lag: number
  private readonly input: AudioNode
  /** By the source of the line that each one plays. */
  private readonly players = new Map<AudioSegment, SourcePlayer>()
  private until = 0
  private gainsUntil: number
  /** The piece whose gains are planned, and the voices that lower it. */
  private piece: AudioSegment
  private ducking: readonly DuckingVoice[]
  private isOpen = false
  private isEnded = false

  constructor(
    private line: SoundLine,
    private plan: HeardPlan,
    private readonly transport: Transport,
    destination: AudioNode,
    private readonly loadWindow: LoadWindow,
  ) {
    this.context = destination.context
    const { rate, frame } = transport
    // A line that is already running is entered at the transport's frame; played backwards, a line
    // is entered from its end.
    const entry = rate > 0 ? Math.max(lineStart(line), frame) : Math.min(lineEnd(line), frame)
    this.startTime = soundTimeOf(transport, entry)
    this.endTime = this.endTimeOf(line)
    this.gainsUntil = this.startTime
    this.piece = this.pieceAt(this.startTime)
    this.ducking = voicesFor(this.piece, plan.ducking)

    // Built from the outermost compound clip inwards, since each graph needs the next one to
    // connect to; `unshift` restores the order of the sound. With latencies of 0.01 s for the clip
    // and 0.02 s for the compound clip around it, the compound clip's `lag` is 0 and its
    // `effectsLag` 0.02, the clip's are 0.02 and 0.03, and the whole row lags by 0.03 s.
    let lag = 0
    let next = destination
    for (const { item } of firstOf(line.pieces).stages.toReversed()) {
      const graph = new ClipGraph(next)
      // Only the outermost graph's output serves as the gate, so the inner ones have to stand
      // open.
      if (next !== destination) graph.outputGainNode.gain.value = 1
      const [left, right] = graph.stereoParams
      const gains = [new PlannedParam(left), new PlannedParam(right)] as const
      const effectsLag = lag + new AudioEffectChain(MIX_RATE, heardEffects(item)).latency / MIX_RATE
      this.stages.unshift({ graph, gains, mixes: [], effectsLag, lag })
      lag = effectsLag
      next = graph.sourceInputNode
    }
    this.lag = lag
    this.input = next
    firstOf(this.stages).graph.setEqStages(firstOf(line.pieces).audioEqStages)
  }

  /** The frame that is heard, or at which the line will begin. */
  get frame(): number {
    return frameAtTime(this.transport, Math.max(this.startTime, this.context.currentTime) + INTO_SECONDS)
  }

  /** Settles once everything is planned up to a time of the context. */
  async fill(until: number): Promise<void> {
    this.until = Math.max(this.until, until)
    // Effects come first, because the gains are also written to mix parameters, which are known
    // only once the effects are set.
    await Promise.all(this.stages.map((_, index) => this.applyEffects(index)))
    // The voice may have ended during the wait, and then no player may be started.
    if (this.isEnded) return
    this.planGains()
    this.changePlayers()
    await Promise.all([...this.players.values()].map((player) => player.fill(until)))
  }

  /** The line as it was edited. What sounds the same goes on. Fill it afterwards. */
  update(line: SoundLine, plan: HeardPlan): void {
    this.line = line
    this.plan = plan
    firstOf(this.stages).graph.setEqStages(firstOf(line.pieces).audioEqStages)
    const players = [...this.players.values()]
    this.players.clear()
    // The edited line may hold other source objects, so the map is built anew with them as keys. A
    // player goes on under the first source that it can follow.
    for (const player of players) {
      const source = line.sources.find((next) => player.follow(this.withinLine(next)))
      if (source) this.players.set(source, player)
      else player.stop()
    }
    const { endTime } = this
    this.endTime = this.endTimeOf(line)
    // A gate that is still closed needs no new plan, as `open` will read the new end time.
    if (this.isOpen && endTime !== this.endTime) this.planGate(this.context.currentTime, this.gate.value)
    this.updateGains()
  }

  /**
   * Plans all gains again from the current moment, holding the values they have now. The first new
   * point lies one step behind the row's latency: with a lag of 0.03 s at second 5 that is 5.04,
   * so a stage with 0.02 s still to pass gets it at 5.02, which is not yet past.
   */
  updateGains(): void {
    const now = this.context.currentTime
    for (const { gains, mixes } of this.stages) {
      for (const param of [...gains, ...mixes]) param.restart(now)
    }
    this.gainsUntil = Math.max(this.startTime, now + this.lag + GAIN_STEP_SECONDS)
    this.setPiece(this.pieceAt(this.gainsUntil))
    this.planGains()
  }

  /**
   * Fades out and lets go of the nodes a little later. A second call does nothing, and a `fill`
   * that is still waiting for its effects stops there.
   */
  end(): void {
    if (this.isEnded) return
    this.isEnded = true
    const now = this.context.currentTime
    const { value } = this.gate
    this.gate.cancelScheduledValues(now)
    // Pins the value here; without this event the ramp would count from an earlier one.
    this.gate.setValueAtTime(value, now)
    this.gate.linearRampToValueAtTime(0, now + FADE_SECONDS)
    setTimeout(() => {
      for (const player of this.players.values()) player.stop()
      for (const { graph } of this.stages) graph.dispose()
    }, CLOSING_MS)
  }

  private get gate(): AudioParam {
    return lastOf(this.stages).graph.outputGainNode.gain
  }

  /**
   * Handed to each player as a callback, hence the arrow function. The first call opens the gate
   * for the whole line, later ones do nothing.
   */
  private readonly open = () => {
    if (this.isOpen) return
    this.isOpen = true
    const time = Math.max(this.startTime, this.context.currentTime + LEAD_SECONDS + this.lag)
    // The gate opens at full gain only if the line begins after the transport's own time and that
    // moment can still be met. A line that is entered midway or is ready too late fades in from 0.
    const isWhole = time === this.startTime && this.startTime > this.transport.time
    this.planGate(time, isWhole ? 1 : 0)
  }

  /** Opens from a value on; the line's end is always sharp. */
  private planGate(time: number, from: number): void {
    this.gate.cancelScheduledValues(time)
    this.gate.setValueAtTime(from, time)
    if (from !== 1) this.gate.linearRampToValueAtTime(1, time + FADE_SECONDS)
    // Not before the ramp has ended, even if the line's end has passed: a ramp that ended after
    // this event would open the gate again.
    this.gate.setValueAtTime(0, Math.max(this.endTime, time + FADE_SECONDS))
  }

  private endTimeOf(line: SoundLine): number {
    return soundTimeOf(this.transport, this.transport.rate > 0 ? lineEnd(line) : lineStart(line))
  }

  /** Ends players that are over, and begins those that are due. */
  private changePlayers(): void {
    const { currentTime } = this.context
    for (const [source, player] of this.players) {
      if (!player.hasEnded(currentTime)) continue
      player.stop()
      this.players.delete(source)
    }
    // What leaves the row at `until + lag` has to enter it at `until`, so sources are sought that
    // much further ahead.
    const times = [Math.max(this.startTime, currentTime), this.until + this.lag]
    const frames = times.map((time) => frameAtTime(this.transport, time))
    for (const source of this.line.sources) {
      const { startFrame, endFrame } = this.withinLine(source)
      // Backwards, the later time has the smaller frame, hence `max` and `min` instead of a fixed
      // order.
      if (startFrame >= Math.max(...frames) || endFrame <= Math.min(...frames)) continue
      if (this.players.has(source)) continue
      const { transport, lag, input, loadWindow, open } = this
      this.players.set(
        source,
        new SourcePlayer(this.withinLine(source), source.startFrame, transport, lag, input, loadWindow, open),
      )
    }
  }

  /**
   * A source may begin before its line; its player gets the cut start, and the uncut start frame
   * beside it. The source itself is returned when nothing is cut off.
   */
  private withinLine(source: AudioSegment): AudioSegment {
    const startFrame = Math.max(source.startFrame, lineStart(this.line))
    return startFrame === source.startFrame ? source : { ...source, startFrame }
  }

  /**
   * Sets the effects of one stage and waits until they have had their run-up. The promise stays in
   * the row, so a later `fill` waits for a run-up that is still going on.
   */
  private async applyEffects(index: number): Promise<void> {
    const row = this.stages[index]!
    const effects = heardEffects(firstOf(this.line.pieces).stages[index]!.item)
    await row.graph.setEffects(effects)
    const params = EFFECT_MIX_PARAMETERS.flatMap((name) => row.graph.effectParam(name) ?? [])
    // Another first parameter means that the effect nodes are new: they need their own plans and
    // have heard nothing yet.
    if (params[0] !== row.mixes[0]?.param) {
      row.mixes = params.map((param) => new PlannedParam(param))
      row.begun = this.beginEffects(index, new AudioEffectChain(MIX_RATE, effects))
    }
    await row.begun
  }

  /** Lets new effects hear what came before, so that playing sounds the same wherever it starts. */
  private async beginEffects(index: number, chain: AudioEffectChain): Promise<void> {
    const { transport, line, loadWindow, lag } = this
    // Asked again each time, because the clock runs on while files load and the run-up is read.
    const startSoon = () => Math.max(this.startTime, this.context.currentTime + LEAD_SECONDS + lag)
    const sampleAt = (time: number) => Math.round((frameAtTime(transport, time) / transport.fps) * MIX_RATE)
    const reader = new LineReader(line, new WindowFiles(loadWindow), transport.fps)
    const nextSample = () => sampleAt(startSoon())
    let runUp: RunUp = {}
    let sample = nextSample()
    // At other rates the effects begin with an empty run-up.
    if (transport.rate === 1) {
      await loadStart(line, frameAtTime(transport, startSoon()), transport.fps, loadWindow)
      const { sample: next, ...heard } = await reader.readRunUp(index, chain, nextSample)
      runUp = heard
      sample = next
    }
    const { graph, effectsLag } = this.stages[index]!
    const time = soundTimeOf(transport, (sample * transport.fps) / MIX_RATE)
    const clipSample = reader.clipSampleAt(index, sample)
    // What is heard at `time` passes these effects `effectsLag` seconds earlier.
    graph.tellEffects({ type: 'seek', clipSample, startTime: time - effectsLag, runUp })
  }

  /**
   * Adds points up to the horizon or the line's end, whichever is first, and goes on from
   * `gainsUntil` at the next call. `this.piece` has to be an object of the current line, or its
   * neighbour is not found.
   */
  private planGains(): void {
    const end = Math.min(this.until, this.endTime)
    while (this.gainsUntil <= end) {
      this.addGains()
      // The comparison can be exact because `nextGainTime` returns the end itself: with an end at
      // 1.005 the steps go 0.99, 0.995, 1.005. The next piece then adds a second point at the same
      // time, which makes a jump.
      if (this.gainsUntil === this.pieceEnd && this.gainsUntil < this.endTime) {
        const { pieces } = this.line
        this.setPiece(pieces[pieces.indexOf(this.piece) + Math.sign(this.transport.rate)]!)
        this.addGains()
      }
      this.gainsUntil = nextGainTime(this.gainsUntil, this.pieceEnd)
    }
  }

  private setPiece(piece: AudioSegment): void {
    this.piece = piece
    this.ducking = voicesFor(piece, this.plan.ducking)
  }

  /**
   * Writes one point for each stage, moved back by the latency behind it. Ducking and the live
   * gain count once, on the outermost stage: with 0.5 and 1 its side gain of 0.8 becomes 0.4,
   * while the inner stages keep theirs. Mixes without keys get no points.
   */
  private addGains(): void {
    const { piece } = this
    const frame = frameAtTime(this.transport, this.gainsUntil)
    const outer = duckingGainAt(this.ducking, frame) * this.plan.liveGainOf(piece)
    this.stages.forEach(({ gains, mixes, lag }, index) => {
      const stage = piece.stages[index]!
      const stageFrame = stageFrameAt(stage, frame)
      const sides = stageGains(stage, stageFrame)
      gains.forEach((param, side) => {
        param.addPoint(this.gainsUntil - lag, sides[side]! * (index === piece.stages.length - 1 ? outer : 1))
      })
      keyedMixes(heardEffects(stage.item), stage).forEach((mixAt, effect) => {
        if (mixAt) mixes[effect]?.addPoint(this.gainsUntil - lag, mixAt(stageFrame))
      })
    })
  }

  private get pieceEnd(): number {
    const { transport, piece } = this
    return soundTimeOf(transport, transport.rate > 0 ? piece.endFrame : piece.startFrame)
  }

  /**
   * On a cut the direction decides: at 30 fps and normal speed, a cut at frame 60 is read as
   * 60.003 and gives the later piece, backwards as 59.997 and gives the earlier one. Before the
   * first piece, the first is taken.
   */
  private pieceAt(time: number): AudioSegment {
    const frame = frameAtTime(this.transport, time + INTO_SECONDS)
    const { pieces } = this.line
    return pieces.findLast(({ startFrame }) => startFrame <= frame) ?? firstOf(pieces)
  }
}
