/**
 * Holds German texts for moving around in the 3D view, the transform handles and extrusion. The
 * triangle texts show {{triangles}} but have plural keys, so a count is needed to choose the form
 * and a separate value to display: count 1500 with triangles 1.500 gives "1.500 Dreiecke".
 */
export const scene3d = {
  view: { camera: 'Aktive Kamera', top: 'Oben', front: 'Vorne', left: 'Links', custom: 'Eigene Ansicht' },
  toolbar: { label: '3D-Ansicht', view: 'Ansicht', frameSelected: 'Auswahl ins Bild holen' },
  gizmo: {
    move: 'Bewegen',
    rotate: 'Drehen',
    scale: 'Skalieren',
    options: 'Achsen und Drehung',
    axes: 'Achsen',
    localAxes: 'Lokal',
    worldAxes: 'Welt',
    turnInto: 'Drehen ändert',
    rotation: 'Drehung',
    orientation: 'Ausrichtung',
  },
  tool: {
    orbit: 'Umkreisen',
    pan: 'Verschieben',
    dolly: 'Kamerafahrt',
    needsCamera: 'Füg eine Kamera hinzu, um die Ansicht zu bewegen',
  },
  library: {
    triangles_one: '{{triangles}} Dreieck',
    triangles_other: '{{triangles}} Dreiecke',
    trianglesFull_one: '{{triangles}} Dreieck',
    trianglesFull_other: '{{triangles}} Dreiecke',
  },
  create: {
    extrude: 'Extrudieren',
    extrudeHint: 'Gibt ausgewähltem Text und ausgewählten Formen Tiefe und macht sie dreidimensional.',
  },
}

export default { scene3d }
