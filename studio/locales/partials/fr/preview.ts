/**
 * Holds the French wording for the preview and the tools that work directly on its picture, such
 * as paths, pins, motion sketches and effect windows. Several texts explain a refusal and state a
 * rule of the tool: points of an animated path can be moved but not added or removed, and a layer
 * cannot be dragged while its track is locked or an expression drives it. The zoom texts wrap a
 * label, so "Ajuster" gives "Zoom : Ajuster". Under `captions`, `applyToProjectLabel` spells out
 * that subtitles are meant, which the shorter `applyToProject` leaves to its surroundings.
 */
export default {
  preview: {
    behind: 'L’image se charge',
    zoom: {
      auto: 'Ajuster',
      tooltip: 'Zoom : {{label}}',
      ariaLabel: 'Zoom de l’aperçu : {{label}}',
    },
    liquify: {
      brush: 'Pinceau de fluidité',
      full: 'Cet effet ne peut plus recevoir de traits. Ajoutez un autre effet Liquify pour continuer.',
    },
    meshWarp: {
      point: 'Ligne {{row}}, colonne {{column}}',
    },
    motionSketch: {
      separated: 'X et Y ont leurs propres images clés. Effacez-les pour enregistrer une trajectoire.',
      tooShort: 'Rien n’a été enregistré. Continuez à faire glisser pendant la lecture.',
      start: 'Tracer un mouvement',
      hint: 'Faites glisser le calque pendant la lecture pour enregistrer sa trajectoire.',
    },
    graphicParts: {
      typeWords: 'Mots',
      leave: 'Quitter les éléments',
    },
    captions: {
      safeTop: 'marge haute',
      safeBottom: 'marge basse',
      applyToProject: 'Appliquer la position à tout le projet',
      applyToProjectLabel: 'Appliquer la position des sous-titres à tout le projet',
    },
    motionPath: {
      key: 'Position à l’image {{frame}}',
      tangent: 'Courbe à l’image {{frame}}',
    },
    path: {
      edit: 'Points du tracé',
      draw: 'Dessiner une forme',
      drawHint: 'Cliquez pour placer des points. Cliquez sur le premier pour fermer la forme.',
      topology: 'Le tracé est animé : ses points peuvent être déplacés, mais pas ajoutés ni supprimés.',
      frame:
        'Le tracé est animé et n’accepte pas d’image clé ici. Placez la tête de lecture dans le clip, hors des transitions.',
    },
    pointOfInterest: 'Point ciblé',
    puppet: {
      addPin: 'Ajouter une épingle',
      pin: 'Épingle {{number}}',
    },
    effectWindow: {
      center: 'Centre de la fenêtre',
      rotation: 'Faire pivoter la fenêtre',
      east: 'Bord droit',
      west: 'Bord gauche',
      north: 'Bord supérieur',
      south: 'Bord inférieur',
    },
    trim: {
      in: 'ENTRÉE',
      out: 'SORTIE',
    },
    blocked: {
      trackLocked: 'La piste de ce calque est verrouillée',
      driven: 'Une expression ou une liaison déplace ce calque',
    },
    source: {
      label: 'Moniteur source',
      open: 'Ouvrir dans le moniteur source',
      range: 'Durée marquée',
      insert: 'Insérer à la tête de lecture',
      overwrite: 'Écraser à la tête de lecture',
    },
    sourceEdit: {
      inserted: 'Montage par insertion effectué',
      overwritten: 'Montage par écrasement effectué',
    },
    scopes: {
      title: 'Scopes',
      close: 'Fermer les scopes',
    },
  },
}
