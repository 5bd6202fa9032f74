/**
 * Holds German texts for 3D models: the media type name, the import entry and the model's
 * settings. scene3d-p4.ts adds a second name under media.type, so the two groups have to be merged
 * and not replaced.
 */
export const media = { type: { model: '3D-Modell' } }

/**
 * The title 3D-Modell is quoted by primitiveHint in scene3d-p5.ts and has to match it. Within
 * loops, the key loop is one of three playback choices, whereas model.loop labels the setting
 * itself.
 */
export const scene3d = {
  create: {
    model: '3D-Modell …',
    modelHint:
      'Eine .glb-Datei oder eine .gltf-Datei, zusammen mit ihren Dateien ausgewählt. Das Modell kommt auf eine neue oberste Spur und wird von einem Studiolicht beleuchtet, bis du Lichter hinzufügst.',
  },
  model: {
    title: '3D-Modell',
    summary: '{{file}} · {{triangles}} Dreiecke',
    missing: 'Die Datei des Modells ist nicht bei den Medien.',
    clip: 'Animation',
    loop: 'Schleife',
    loops: { loop: 'Wiederholen', once: 'Einmal abspielen', pingpong: 'Hin und her' },
    pivot: 'Drehpunkt',
    pivots: {
      'bounds-center': 'Mitte',
      'bounds-bottom': 'Unten',
      origin: 'Ursprung des Modells',
    },
    baseColor: 'Grundfarbe',
    metalness: 'Metallanteil',
    roughness: 'Rauheit',
    emissiveIntensity: 'Leuchtstärke',
    screen: 'Bildschirm',
    noScreen: 'Keiner',
    morphHint: 'Setz einen Keyframe für ein Gewicht, um es von der Animation zu übernehmen.',
  },
}

export default { media, scene3d }
