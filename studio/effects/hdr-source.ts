/*
 * Converts PQ or HLG video frames with a WebGL2 shader and draws the result onto a 2D canvas.
 * drawHdrSource takes a converter from the module's cache, lets convertFrame render into the
 * converter's canvas, then draws that picture, turned, into the target. The canvas is reused from
 * frame to frame, so a picture has to be drawn before the next conversion overwrites it. Beside
 * this path, withCapturedVideoFrame lends its caller a frame of a video element for the length of
 * one callback.
 */
import { type Canvas2D, createRenderCanvasContext } from '@/base/canvas-pool'
import { createLogger } from '@/base/logger'
import {
  HDR_PEAKS,
  hdrSourceColorOf,
  LUMA_WEIGHTS,
  opaqueFrameSignal,
  primariesMatrix,
  type SignalCorrection,
} from './hdr-signal'
import type { HdrSourceColor } from './records'

export { hdrSourceColorOf }

/**
 * Holds a context whose program and texture stay bound after prepareProgram; convertFrame relies
 * on that and binds neither again.
 */
interface Converter {
  canvas: OffscreenCanvas
  gl: WebGL2RenderingContext
  /**
   * A location is null when the linked program does not use the uniform; WebGL ignores writes to a
   * null location.
   */
  uniforms: Record<(typeof UNIFORMS)[number], WebGLUniformLocation | null>
  /** Browsers that compose without a GPU draw a half-float WebGL canvas as nothing: its pixels are read instead. */
  isRead: boolean
}

/** Newer than the DOM types. */
type StoredDrawingBuffer = { drawingBufferStorage?(format: number, width: number, height: number): void }

/**
 * Leaves the signal as it is: times one, plus nothing.
 */
const NO_CORRECTION: SignalCorrection = { scale: 1, offset: [0, 0, 0] }

const log = createLogger('HdrSource')

/**
 * Keyed by colour space and light handling, such as "display-p3:true", since both shape the
 * drawing buffer.
 */
const converters = new Map<string, Converter>()
/** By whether light above white is kept. */
const failed = new Set<boolean>()

/**
 * Draws a PQ or HLG frame in the working colour space, as a browser would tone-map it in its own way. Light above
 * white is kept for half-float canvases, or else rolled off. False without WebGL2: the caller draws the frame plainly.
 */
export function drawHdrSource(
  context: Canvas2D,
  frame: VideoFrame,
  /** Degrees clockwise; the rectangle holds the turned picture. */
  rotation: number,
  x: number,
  y: number,
  width: number,
  height: number,
  source: HdrSourceColor,
  colorSpace: PredefinedColorSpace,
  keepLight = false,
): boolean {
  const converter = hdrSourceContext(colorSpace, keepLight)
  if (!converter) return false
  convertFrame(converter, frame, source, colorSpace, keepLight)
  const isUpright = rotation % 180 === 0
  // The picture is drawn unturned about the origin, so a quarter turn needs the sides of the
  // rectangle swapped: a 4 by 8 target takes an 8 by 4 picture, which the rotation then stands
  // upright.
  const [drawnWidth, drawnHeight] = isUpright ? [width, height] : [height, width]
  context.save()
  // Moving the origin to the centre of the rectangle first makes the rotation turn the picture in
  // place.
  context.translate(x + width / 2, y + height / 2)
  context.rotate((rotation * Math.PI) / 180)
  const picture = converter.isRead ? readPicture(converter, colorSpace) : converter.canvas
  context.drawImage(picture, -drawnWidth / 2, -drawnHeight / 2, drawnWidth, drawnHeight)
  context.restore()
  return true
}

/** By video element: the address whose frames show their pixels, so that the browser draws them right. */
const plainVideos = new WeakMap<HTMLVideoElement, string>()

/** Null when no frame needs capturing or none can be had. */
export function withCapturedVideoFrame<T>(
  source: CanvasImageSource,
  action: (frame: VideoFrame) => T,
): T | null {
  if (!isMac()) return null
  // A frame passed in stays the caller's to close; only a frame captured below is closed here.
  if (source instanceof VideoFrame) return action(source)
  // The check on globalThis comes first because workers have no HTMLVideoElement, and naming it
  // there would throw.
  const isVideo = 'HTMLVideoElement' in globalThis && source instanceof HTMLVideoElement
  // The address is compared as well as the element, so a video that is given another source is
  // examined again.
  if (!isVideo || plainVideos.get(source) === source.currentSrc) return null
  const frame = captureFrame(source)
  if (!frame) return null
  try {
    // A format that is not null means readable pixels. The current frame still goes to the action;
    // later calls for the same address return null without capturing.
    if (frame.format !== null) plainVideos.set(source, source.currentSrc)
    return action(frame)
  } finally {
    // Closes the frame as soon as the action returns or throws, so the action must finish its work
    // with it synchronously and not keep it.
    frame.close()
  }
}

function captureFrame(video: HTMLVideoElement): VideoFrame | null {
  try {
    return new VideoFrame(video, { timestamp: 0 })
  } catch {
    // The constructor throws for a video that has no picture yet, or whose pixels another origin
    // withholds.
    return null
  }
}

function convertFrame(
  { canvas, gl, uniforms }: Converter,
  frame: VideoFrame,
  source: HdrSourceColor,
  colorSpace: PredefinedColorSpace,
  keepLight: boolean,
): void {
  // A drawing buffer needs at least one pixel each way, hence the lower bound.
  resize(canvas, gl, Math.max(1, frame.displayWidth), Math.max(1, frame.displayHeight), keepLight)
  gl.drawingBufferColorSpace = colorSpace
  gl.viewport(0, 0, canvas.width, canvas.height)
  // Uploads to the texture bound in prepareProgram. The storage is specified anew each time, so
  // frames may differ in size.
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, frame)
  const { scale, offset } = signalCorrectionOf(frame)
  // Colour spaces other than Display P3 are computed with BT.709 primaries, which sRGB shares.
  const working = colorSpace === 'display-p3' ? 'display-p3' : 'bt709'
  // The shader multiplies by the scale, adds the offset and then clamps to 0 to 1, before the
  // transfer function is undone.
  gl.uniform1f(uniforms.u_signal_scale, scale)
  gl.uniform3fv(uniforms.u_signal_offset, offset)
  gl.uniform1i(uniforms.u_is_pq, source.transfer === 'pq' ? 1 : 0)
  // False means no transposing, so the matrix has to come in column order.
  gl.uniformMatrix3fv(uniforms.u_to_working, false, primariesMatrix(source.primaries, working))
  // Read by the HLG branch alone, which brightens a pixel by its scene luminance to the power 0.2,
  // one factor for the three channels.
  gl.uniform3fv(uniforms.u_luma, LUMA_WEIGHTS[source.primaries])
  // Sets where the roll-off ends. Up to 0.8 light is unchanged; above it the brightest channel is
  // compressed so that the peak lands exactly on 1: there excess equals room, and 0.8 + 0.2 * room
  // * (1 + 1 / room) / (1 + room) is 1. The other channels shrink by the same factor, which keeps
  // their ratios.
  gl.uniform1f(uniforms.u_peak, HDR_PEAKS[source.transfer])
  // When set, the shader returns before the roll-off and the final clamp, so encoded values may
  // exceed 1.
  gl.uniform1i(uniforms.u_keep_light, keepLight ? 1 : 0)
  // Three vertices without any buffer: the vertex shader derives the corners from gl_VertexID.
  gl.drawArrays(gl.TRIANGLES, 0, 3)
  gl.flush()
}

function resize(
  canvas: OffscreenCanvas,
  gl: WebGL2RenderingContext & StoredDrawingBuffer,
  width: number,
  height: number,
  keepLight: boolean,
): void {
  // Assigning a canvas size reallocates and clears the buffer even when the number is the same, so
  // equal sizes leave early.
  if (canvas.width === width && canvas.height === height) return
  canvas.width = width
  canvas.height = height
  // The new size brings a new buffer, so half-float storage is requested at that size. The method
  // exists here because createConverter gives up without it.
  if (keepLight) gl.drawingBufferStorage!(gl.RGBA16F, width, height)
}

function signalCorrectionOf(frame: VideoFrame): SignalCorrection {
  const { matrix, fullRange } = frame.colorSpace
  // The correction is limited to frames whose pixels are hidden, shown by a null format, and whose
  // range is not declared full. Others pass unchanged, as do matrices for which opaqueFrameSignal
  // has no answer.
  if (!isMac() || frame.format !== null || fullRange) return NO_CORRECTION
  return opaqueFrameSignal(matrix ?? '') ?? NO_CORRECTION
}

/** A failure is never tried again, as it would cost every frame. */
function hdrSourceContext(colorSpace: PredefinedColorSpace, keepLight: boolean): Converter | null {
  const key = `${colorSpace}:${keepLight}`
  const known = converters.get(key)
  // A converter whose context was lost is passed over, and a new one replaces it under the same
  // key.
  if (known && !known.gl.isContextLost()) return known
  // Failures are shared between colour spaces: after one, no further converter of that light
  // handling is made, though those already cached go on working.
  if (failed.has(keepLight)) return null
  try {
    const converter = createConverter(keepLight)
    if (converter) {
      converters.set(key, converter)
      return converter
    }
    log.warn(
      keepLight
        ? 'Half-float WebGL2 unavailable; HDR sources are tone-mapped as drawn.'
        : 'WebGL2 unavailable for HDR source conversion; falling back to browser video draw.',
    )
  } catch (error) {
    log.warn('HDR source shader failed; falling back to browser video draw.', error)
  }
  // Reached both when createConverter returns null and when it throws, so either ends the
  // attempts.
  failed.add(keepLight)
  return null
}

function createConverter(keepLight: boolean): Converter | null {
  const canvas = new OffscreenCanvas(1, 1)
  // Starts at one pixel, as resize sets the real size per frame. The preserved buffer keeps the
  // picture available to drawImage and readPixels after the browser has composited.
  const gl: (WebGL2RenderingContext & StoredDrawingBuffer) | null = canvas.getContext('webgl2', {
    alpha: keepLight,
    depth: false,
    stencil: false,
    antialias: false,
    premultipliedAlpha: false,
    preserveDrawingBuffer: true,
  })
  if (!gl) return null
  if (keepLight) {
    // The extension makes half-float buffers renderable and lets readPixels return floats, so both
    // it and the storage method are required.
    if (!gl.drawingBufferStorage || !gl.getExtension('EXT_color_buffer_float')) return null
    // Comes before the trial in canBeDrawn, which would otherwise test an ordinary 8-bit buffer.
    // It also covers frames of one pixel, for which resize returns early.
    gl.drawingBufferStorage(gl.RGBA16F, 1, 1)
  }
  return { canvas, gl, isRead: keepLight && !canBeDrawn(gl), uniforms: prepareProgram(gl) }
}

/** Tried with a white pixel. */
function canBeDrawn(gl: WebGL2RenderingContext): boolean {
  gl.clearColor(1, 1, 1, 1)
  gl.clear(gl.COLOR_BUFFER_BIT)
  const context = createRenderCanvasContext(new OffscreenCanvas(1, 1), { colorBlending: 'linear' })
  context.drawImage(gl.canvas, 0, 0)
  // A new 2D canvas is transparent black, so a red of zero means that nothing arrived.
  return context.getImageData(0, 0, 1, 1).data[0] !== 0
}

function readPicture({ canvas, gl }: Converter, colorSpace: PredefinedColorSpace): OffscreenCanvas {
  const { width, height } = canvas
  // Four floats a pixel take 16 bytes, about 33 MB for a frame of 1920 by 1080, on each draw by
  // this path.
  const pixels = new Float32Array(width * height * 4)
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.FLOAT, pixels)
  const picture = new ImageData(width, height, { colorSpace, pixelFormat: 'rgba-float16' })
  const rowLength = width * 4
  for (let row = 0; row < height; row++) {
    // WebGL begins at the bottom.
    const from = (height - 1 - row) * rowLength
    picture.data.set(pixels.subarray(from, from + rowLength), row * rowLength)
  }
  const context = createRenderCanvasContext(new OffscreenCanvas(width, height), {
    colorSpace,
    colorBlending: 'linear',
  })
  // putImageData ignores the transform of a context, so the pixels go to a canvas of their own,
  // which drawHdrSource can then draw turned and scaled.
  context.putImageData(picture, 0, 0)
  return context.canvas
}

function prepareProgram(gl: WebGL2RenderingContext): Converter['uniforms'] {
  const program = createHdrSourceProgram(gl)
  // biome-ignore lint/correctness/useHookAtTopLevel: it is no hook of React.
  gl.useProgram(program)
  gl.disable(gl.BLEND)
  const texture = gl.createTexture()
  if (!texture) throw new Error('Could not create HDR source texture.')
  gl.bindTexture(gl.TEXTURE_2D, texture)
  // The default minifying filter expects mipmaps; without them or this setting the texture would
  // be incomplete and sample as black.
  for (const filter of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) {
    gl.texParameteri(gl.TEXTURE_2D, filter, gl.LINEAR)
  }
  // Keeps linear filtering at the border from mixing in pixels of the opposite side.
  for (const wrap of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) {
    gl.texParameteri(gl.TEXTURE_2D, wrap, gl.CLAMP_TO_EDGE)
  }
  // Stops the browser from converting colours during upload, since the shader has to receive the
  // encoded signal itself.
  gl.pixelStorei(gl.UNPACK_COLORSPACE_CONVERSION_WEBGL, gl.NONE)
  // The sampler u_frame is not among the names: it defaults to texture unit 0, the unit in use
  // here.
  const places = UNIFORMS.map((name) => [name, gl.getUniformLocation(program, name)])
  return Object.fromEntries(places) as Converter['uniforms']
}

function createHdrSourceProgram(gl: WebGL2RenderingContext): WebGLProgram {
  const program = gl.createProgram()
  if (!program) throw new Error('Could not create HDR source program.')
  for (const [type, source] of [
    [gl.VERTEX_SHADER, VERTEX_SHADER],
    [gl.FRAGMENT_SHADER, FRAGMENT_SHADER],
  ] as const) {
    const shader = gl.createShader(type)!
    gl.shaderSource(shader, source)
    gl.compileShader(shader)
    gl.attachShader(program, shader)
    // Only marks the shader for deletion; it lives on while the program holds it.
    gl.deleteShader(shader)
  }
  gl.linkProgram(program)
  // A shader that does not compile makes linking fail too, so this one check covers both stages.
  if (gl.getProgramParameter(program, gl.LINK_STATUS)) return program
  // The log has to be read before the program is deleted.
  const reason = gl.getProgramInfoLog(program) || 'unknown program error'
  gl.deleteProgram(program)
  throw new Error(reason)
}

function isMac(): boolean {
  // Also matches iPhones, whose user agent says "like Mac OS X".
  return /Mac OS X|Macintosh/.test(navigator.userAgent)
}

/**
 * Must name each uniform that convertFrame sets, as both the lookup and the type of the locations
 * derive from it.
 */
const UNIFORMS = [
  'u_signal_scale',
  'u_signal_offset',
  'u_is_pq',
  'u_to_working',
  'u_luma',
  'u_peak',
  'u_keep_light',
] as const

/**
 * Spans the view with one oversized triangle with corners (-1, -1), (3, -1) and (-1, 3); what lies
 * outside is clipped. The vertical coordinate is flipped because the upload puts the top row of
 * the frame first, while clip space counts upwards. The version directive has to be the very first
 * text of the source.
 */
const VERTEX_SHADER = /* glsl */ `#version 300 es
out vec2 v_uv;
void main() {
  vec2 corner = vec2(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0);
  v_uv = vec2((corner.x + 1.0) / 2.0, 1.0 - (corner.y + 1.0) / 2.0);
  gl_Position = vec4(corner, 0.0, 1.0);
}`

/** SMPTE ST 2084 and BT.2100; light is in multiples of reference white once it is in the working space. */
const FRAGMENT_SHADER = /* glsl */ `#version 300 es
precision highp float;
uniform sampler2D u_frame;
uniform float u_signal_scale;
uniform vec3 u_signal_offset;
uniform bool u_is_pq;
uniform mat3 u_to_working;
uniform vec3 u_luma;
uniform float u_peak;
uniform bool u_keep_light;
in vec2 v_uv;
out vec4 color;

const float KNEE = 0.8;

vec3 pqToNits(vec3 signal) {
  vec3 root = pow(signal, vec3(32.0 / 2523.0));
  vec3 light = max(root - 3424.0 / 4096.0, 0.0) / (2413.0 / 128.0 - 2392.0 / 128.0 * root);
  return 10000.0 * pow(light, vec3(16384.0 / 2610.0));
}

vec3 hlgToNits(vec3 signal) {
  const float a = 0.17883277;
  const float b = 1.0 - 4.0 * a;
  const float c = 0.55991073;
  vec3 bright = (exp((signal - c) / a) + b) / 12.0;
  vec3 scene = mix(bright, signal * signal / 3.0, lessThanEqual(signal, vec3(0.5)));
  float luminance = max(dot(scene, u_luma), 0.0);
  return luminance > 0.0 ? scene * 1000.0 * pow(luminance, 0.2) : vec3(0.0);
}

vec3 encode(vec3 light) {
  vec3 curve = 1.055 * pow(light, vec3(1.0 / 2.4)) - 0.055;
  return mix(curve, light * 12.92, lessThanEqual(light, vec3(0.0031308)));
}

void main() {
  vec3 signal = clamp(texture(u_frame, v_uv).rgb * u_signal_scale + u_signal_offset, 0.0, 1.0);
  vec3 nits = u_is_pq ? pqToNits(signal) : hlgToNits(signal);
  vec3 light = max(u_to_working * (nits / 203.0), 0.0);
  if (u_keep_light) {
    color = vec4(encode(light), 1.0);
    return;
  }
  float brightest = max(light.r, max(light.g, light.b));
  if (brightest > KNEE) {
    float excess = (brightest - KNEE) / (1.0 - KNEE);
    float room = (u_peak - KNEE) / (1.0 - KNEE);
    float rolledOff = KNEE + (1.0 - KNEE) * excess * (1.0 + excess / (room * room)) / (1.0 + excess);
    light *= rolledOff / brightest;
  }
  color = vec4(clamp(encode(light), 0.0, 1.0), 1.0);
}`
