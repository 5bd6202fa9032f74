export const preview = {
  zoom: { auto: 'Einpassen', tooltip: 'Zoom: {{label}}', ariaLabel: 'Zoom der Vorschau: {{label}}' },
  motionSketch: {
    start: 'Bewegung zeichnen',
    hint: 'Zieh die Ebene, während der Film läuft, um ihren Weg aufzunehmen.',
  },
  graphicParts: { typeWords: 'Wörter' },
  blocked: {
    trackLocked: 'Die Spur dieser Ebene ist gesperrt',
    driven: 'Ein Ausdruck oder eine Verknüpfung bewegt diese Ebene',
  },
  source: {
    label: 'Quellmonitor',
    open: 'Im Quellmonitor öffnen',
    range: 'Markierte Länge',
    insert: 'Am Abspielkopf einfügen',
    overwrite: 'Am Abspielkopf überschreiben',
  },
  sourceEdit: { inserted: 'Clip eingefügt', overwritten: 'Clip überschreibend eingefügt' },
}

export const player = {
  pause: 'Pause',
  play: 'Abspielen',
  position: 'Position',
  controls: 'Wiedergabe',
  duration: 'Dauer',
}

export default { preview, player }
