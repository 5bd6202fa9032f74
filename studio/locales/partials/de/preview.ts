/**
 * Holds the German texts shown on and around the preview: zoom, drawing and warping tools,
 * captions, paths, the source monitor and scopes. Several texts explain why an action is refused
 * and what to do instead, as in motionSketch.separated, where separate X and Y keyframes have to
 * be deleted before a path can be recorded. path.topology and path.frame cover different cases:
 * the first allows moving points but not adding or removing them, the second refuses a keyframe at
 * the current time. source.insert names the command, sourceEdit.inserted its result. Row 2 and
 * column 3 give "Zeile 2, Spalte 3" in meshWarp.point.
 */
export default {
  preview: {
    behind: 'Das Bild wird geladen',
    zoom: {
      auto: 'Einpassen',
      tooltip: 'Zoom: {{label}}',
      ariaLabel: 'Zoom der Vorschau: {{label}}',
    },
    liquify: {
      brush: 'Verflüssigen-Pinsel',
      full: 'Dieser Effekt fasst keine weiteren Striche. Zum Weitermalen einen weiteren Liquify-Effekt hinzufügen.',
    },
    meshWarp: {
      point: 'Zeile {{row}}, Spalte {{column}}',
    },
    motionSketch: {
      separated: 'X und Y haben eigene Keyframes. Lösche sie, um einen Pfad aufzunehmen.',
      tooShort: 'Es wurde nichts aufgenommen. Ziehe weiter, während der Film läuft.',
      start: 'Bewegung zeichnen',
      hint: 'Zieh die Ebene, während der Film läuft, um ihren Weg aufzunehmen.',
    },
    graphicParts: {
      typeWords: 'Wörter',
      leave: 'Teile verlassen',
    },
    captions: {
      safeTop: 'sicher oben',
      safeBottom: 'sicher unten',
      applyToProject: 'Platzierung im ganzen Projekt anwenden',
      applyToProjectLabel: 'Platzierung der Untertitel im ganzen Projekt anwenden',
    },
    motionPath: {
      key: 'Position bei Frame {{frame}}',
      tangent: 'Kurve bei Frame {{frame}}',
    },
    path: {
      edit: 'Punkte des Pfads',
      draw: 'Form zeichnen',
      drawHint: 'Klicke, um Punkte zu setzen. Ein Klick auf den ersten schließt die Form.',
      topology:
        'Der Pfad ist animiert: Seine Punkte lassen sich verschieben, aber nicht hinzufügen oder entfernen.',
      frame:
        'Der Pfad ist animiert und nimmt hier keinen Keyframe an. Setz den Abspielkopf in den Clip, außerhalb von Übergängen.',
    },
    pointOfInterest: 'Zielpunkt',
    puppet: {
      addPin: 'Nadel setzen',
      pin: 'Nadel {{number}}',
    },
    effectWindow: {
      center: 'Mitte des Fensters',
      rotation: 'Fenster drehen',
      east: 'Rechter Rand',
      west: 'Linker Rand',
      north: 'Oberer Rand',
      south: 'Unterer Rand',
    },
    trim: {
      in: 'IN',
      out: 'OUT',
    },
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
    sourceEdit: {
      inserted: 'Clip eingefügt',
      overwritten: 'Clip überschreibend eingefügt',
    },
    scopes: {
      title: 'Scopes',
      close: 'Scopes schließen',
    },
  },
}
