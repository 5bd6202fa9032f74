/** What each numeric property means, in the words that the agent and the inspector show. */
export const PROPERTY_DESCRIPTIONS = {
  timeRemap:
    'Source time in seconds for video and model animations, or local composition time in seconds for compositions.',
  speedRamp:
    'Playback speed over time for video, composition pictures and model animations. Audio keeps constant clip speed.',
  x: 'Horizontal offset of the item centre from the canvas centre, in pixels.',
  y: 'Vertical offset of the item centre from the canvas centre, in pixels (down is positive).',
  width: 'Box width in pixels; defaults to a fit-to-canvas size.',
  height: 'Box height in pixels; defaults to a fit-to-canvas size.',
  anchorX: 'Rotation and scale pivot, in pixels from the item box left edge; defaults to half the width.',
  anchorY: 'Rotation and scale pivot, in pixels from the item box top edge; defaults to half the height.',
  rotation: 'Clockwise rotation in degrees about the anchor.',
  layerScale:
    'Uniform scale factor about the anchor (1 is 100%): the layer, its content and its children grow together without changing its width, height or text line breaks. Animate this, never width, height or font size, for pops, slams and punch-ins.',
  skew: 'Layer shear in degrees, applied after rotation about the skew axis.',
  skewAxis: 'Direction of the skew in degrees.',
  opacity: 'Layer opacity from 0 (transparent) to 1 (opaque).',
  cornerRadius:
    'Rounds the item box by clipping, in pixels. Shapes round their own path with the shape corner radius instead.',
  z: 'Depth in pixels when the 3D switch is on; positive moves away from the viewer, 0 keeps the 2D size.',
  rotationX: 'Tilt about the horizontal axis in degrees (3D only); positive tips the top away.',
  rotationY: 'Turn about the vertical axis in degrees (3D only); positive swings the right edge away.',
  orientationX: 'Base 3D pose about the horizontal axis, applied after the rotations (3D only).',
  orientationY: 'Base 3D pose about the vertical axis, applied after the rotations (3D only).',
  orientationZ: 'Base 3D pose about the depth axis, applied after the rotations (3D only).',
  anchorZ:
    'Depth of the 3D rotation pivot relative to the layer, in pixels; positive puts the pivot behind the layer (3D only).',
  depth:
    "A model's size front to back, in pixels, as width and height are across and down; it starts at the model's own proportions.",
  pointOfInterestX:
    'Horizontal offset of the point a two-node camera aims at from the canvas centre, in pixels.',
  pointOfInterestY:
    'Vertical offset of the point a two-node camera aims at from the canvas centre, in pixels.',
  pointOfInterestZ:
    'Depth of the point a two-node camera aims at, in pixels; positive is away from the viewer.',
  zoom: "The camera's lens: a plane this many pixels in front of it shows at its full size. 50 mm on a 36 mm film is the canvas width times 50/36.",
  focusDistance:
    'How far in front of the camera the plane in focus lies, in pixels; it follows the zoom while the focus is locked to it.',
  aperture:
    'How wide the lens opens, in pixels: wider blurs more out of focus. The f-stop is the focal length over it.',
  blurLevel: 'Scales every depth-of-field blur; 100 is the lens as set.',
  irisRotation: 'Turns the iris, and so the shape of out-of-focus highlights.',
  irisRoundness: 'Rounds the iris blades towards a circle; 100 is round whatever the shape.',
  irisAspectRatio: 'Width over height of the iris: above 1 stretches out-of-focus highlights wide.',
  irisDiffractionFringe: 'Brightens the rim of out-of-focus highlights, as a real lens does.',
  highlightGain: 'Brightens highlights as they blur, so out-of-focus lights stay bright.',
  highlightThreshold: 'How bright a pixel must be, as a share of white, before Highlight Gain brightens it.',
  highlightSaturation: 'How much colour brightened highlights keep; 0 turns them white.',
  lightIntensity:
    'How bright the light is; 100 lights a white layer facing it at its own colour, negative takes light away.',
  coneAngle: "The whole width of a spot light's cone, in degrees.",
  coneFeather: "How far a spot light's edge softens inwards, as a share of the cone.",
  falloffRadius: 'Pixels from a point or spot light that stay fully lit before its falloff starts.',
  falloffDistance: 'Pixels a smooth falloff takes to fade from full light to none, beyond the radius.',
  shadowDarkness: 'How dark the shadows this light casts are.',
  shadowDiffusion: 'How soft the edges of the shadows this light casts are, in pixels.',
  lightTransmission:
    'How much light passes through the layer into its shadow, coloured by the layer (3D layers lit by a light).',
  ambient: 'How much ambient light the layer reflects (3D layers lit by a light).',
  diffuse: 'How much light the layer scatters from each light (3D layers lit by a light).',
  specularIntensity: 'How bright highlights on the layer are (3D layers lit by a light).',
  specularShininess:
    'How small and sharp highlights are: 0 is broad, 100 a pin-point (3D layers lit by a light).',
  metal:
    "How much the layer's own colour tints its highlights; 0 keeps the light's colour (3D layers lit by a light).",
  extrusionDepth: 'How far a 3D text or shape runs back from its face, in pixels; 0 is flat.',
  extrusionBevelDepth: "The size of an extruded layer's bevel across and along its depth, in pixels.",
  holeBevelDepth: 'How much of the bevel the holes of an extruded layer take, as a share.',
  metalness: "How metallic a primitive's surface is, 0 to 1.",
  roughness: "How rough a primitive's surface is, 0 (mirror) to 1 (matte).",
  emissiveIntensity: "How strongly a primitive's emissive colour glows.",
  cropLeft: 'Pixels cropped from the left edge of the source.',
  cropRight: 'Pixels cropped from the right edge of the source.',
  cropTop: 'Pixels cropped from the top edge of the source.',
  cropBottom: 'Pixels cropped from the bottom edge of the source.',
  cropSoftness: 'Feather of the crop edges in pixels; negative values feather inward.',
  volume: 'Clip gain in decibels; 0 is unity and -60 is silent.',
  audioPan: 'Balance: -1 is hard left, 1 hard right, 0 centre (unity on both sides).',
  audioGainLeft: 'Gain of the left channel alone in decibels.',
  audioGainRight: 'Gain of the right channel alone in decibels.',
  textStyleScale: 'Multiplier applied to every size in the text style preset.',
  fontSize: 'Text size in pixels.',
  lineHeight: 'Line advance as a multiple of the font size.',
  paragraphSpacing: 'Space after each paragraph but the last, in pixels.',
  textIndent: "Indent of each paragraph's first line from its reading start, in pixels; negative hangs it.",
  textPadding: 'Space between the text and its background plate, in pixels.',
  backgroundRadius: "Corner radius of the text's background plate in pixels.",
  textShadowOffsetX: 'Horizontal offset of the text shadow in pixels.',
  textShadowOffsetY: 'Vertical offset of the text shadow in pixels.',
  textShadowBlur: 'Text shadow blur in pixels.',
  strokeWidth: 'Text outline width in pixels.',
  counterValue:
    'The number a counting text shows in place of its words (set_text_style counter); key it to count.',
  textPathOffset:
    'How far a text on a path (set_text_style textPath) slides along it, in percent of the path; a closed path wraps, so 100 is one turn. Key it to run the text along.',
  trimPathStart: 'Where the visible stroke begins, as a percentage of the path length.',
  trimPathEnd: 'Where the visible stroke ends, as a percentage of the path length.',
  trimPathOffset: 'Rotates the trimmed segment along the path, in degrees of a full loop.',
  taperStartWidth: 'Stroke width at the path start, as a percentage of the stroke width.',
  taperEndWidth: 'Stroke width at the path end, as a percentage of the stroke width.',
  taperStartLength: 'Length of the start taper, as a percentage of the path length.',
  taperEndLength: 'Length of the end taper, as a percentage of the path length.',
  cornerTopLeft:
    "Rounds a rectangle's top-left corner, in pixels; unset, it follows the shape's corner radius.",
  cornerTopRight:
    "Rounds a rectangle's top-right corner, in pixels; unset, it follows the shape's corner radius.",
  cornerBottomRight:
    "Rounds a rectangle's bottom-right corner, in pixels; unset, it follows the shape's corner radius.",
  cornerBottomLeft:
    "Rounds a rectangle's bottom-left corner, in pixels; unset, it follows the shape's corner radius.",
  strokeDash:
    'Length of the first dash, in pixels; setting it makes the stroke dashed (0 with round caps draws dots).',
  strokeGap: 'Space after the first dash, in pixels; unset, it matches the dash.',
  strokeDash2: 'Length of the second dash of the pattern, in pixels.',
  strokeGap2: 'Space after the second dash, in pixels; unset, it matches that dash.',
  strokeDash3: 'Length of the third dash of the pattern, in pixels.',
  strokeGap3: 'Space after the third dash, in pixels; unset, it matches that dash.',
  strokeDashOffset: 'Moves the dash pattern along the stroke, in pixels; keyed, it makes marching dashes.',
  gradientAngle:
    'Direction of a gradient fill, clockwise: where a linear one runs (0 is left to right), where a conic one starts, how radial and diamond ones turn.',
  gradientCenterX: 'Centre of a gradient fill, as a percentage of the box from the left edge.',
  gradientCenterY: 'Centre of a gradient fill, as a percentage of the box from the top edge.',
  gradientFocalX:
    'Focal point (defaults to the centre) of a gradient fill, as a percentage of the box from the left edge.',
  gradientFocalY:
    'Focal point (defaults to the centre) of a gradient fill, as a percentage of the box from the top edge.',
  gradientRadius:
    'Size of a gradient fill: at 100 a radial or diamond gradient reaches the box edges and a linear one spans the box.',
  starOuterRoundness: 'Stars only: bends the outer points into curves (negative values loop them).',
  starInnerRoundness: 'Stars only: bends the inner points into curves (negative values loop them).',
  strokeMiterLimit:
    'With the miter join: how far a corner may reach, in stroke widths, before it is bevelled.',
  morphProgress:
    'How far a shape has morphed into its morph target (shapeMorph): 0 is its own outline, 100 the target.',
  backgroundBlurSize: 'How far the composition behind the layer blurs through its alpha, in pixels.',
  colorOverlayOpacity: 'Color overlay opacity, 0 to 1.',
  gradientOverlayOpacity: 'Gradient overlay opacity, 0 to 1.',
  gradientOverlayAngle:
    'Direction of the gradient overlay, clockwise (0, its own when unset, runs left to right).',
  gradientOverlayCenterX: "The gradient overlay's centre, percent of the layer's box from its left edge.",
  gradientOverlayCenterY: "The gradient overlay's centre, percent of the layer's box from its top edge.",
  gradientOverlayRadius: 'Percent: at 100 a radial or diamond gradient overlay reaches the box edges.',
  patternOverlayOpacity: 'Pattern overlay opacity, 0 to 1.',
  patternOverlayScale: "Percent of the pattern's own 24-pixel tile.",
  patternOverlayAngle: 'Turns the pattern overlay clockwise, in degrees.',
  satinOpacity: 'Satin opacity, 0 to 1.',
  satinAngle: "The direction the satin's two copies are set apart, degrees anticlockwise from the right.",
  satinDistance: "Distance of the satin's two copies in pixels.",
  satinSize: 'Satin blur in pixels.',
  layerStrokeSize: 'Layer stroke width in pixels.',
  layerStrokeOpacity: 'Layer stroke opacity, 0 to 1.',
  bevelDepth: 'How steep the bevel is, percent: at 100 it rises as far as it is wide.',
  bevelSize: 'Bevel width in pixels.',
  bevelSoften: 'Bevel softening in pixels.',
  bevelAngle: "Where the bevel's light comes from, degrees anticlockwise from the right (120: upper left).",
  bevelAltitude: "How high the bevel's light is, degrees: 90 is straight above.",
  bevelHighlightOpacity: 'Bevel highlight opacity, 0 to 1.',
  bevelShadowOpacity: 'Bevel shadow opacity, 0 to 1.',
  fillOpacity: "The opacity of the layer's own pixels, 0 to 1; its styles keep their own.",
}
