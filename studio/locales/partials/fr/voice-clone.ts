/**
 * Words the French dialog for cloning a voice: choosing or recording a sample, trimming it, then
 * naming the clone. The upload and record keys recur in modes and samples, so one choice can
 * select both texts. The 15-second minimum is stated in the guide and again in trimHint, so change
 * the two together. In consent, the terms tags mark the words that become a link and must stay as
 * a pair. The genders keys are capitalised, so a lower-case lookup would miss them. The
 * creatingHint text quotes the filter label, which has to stay identical.
 */
export default {
  voiceClone: {
    title: 'Cloner une voix',
    guide: {
      duration: {
        label: 'Durée :',
        text: 'Enregistrez au moins 15 secondes',
      },
      quality: {
        label: 'Qualité :',
        text: 'Parlez avec énergie et clarté',
      },
      speaker: {
        label: 'Locuteur :',
        text: 'Une seule personne et le moins de bruit de fond possible',
      },
    },
    modes: {
      upload: 'Importer',
      record: 'Enregistrer',
    },
    pick: 'Importez ou déposez un échantillon vocal',
    pickTypes: 'Audio/vidéo : .mp3, .wav, .mp4, .mov',
    samples: {
      upload: 'Échantillon vocal',
      record: 'Échantillon enregistré',
    },
    trimHint: 'Gardez un passage d’au moins 15 secondes de parole claire.',
    trimStart: 'Début de l’échantillon',
    trimEnd: 'Fin de l’échantillon',
    remove: 'Retirer l’échantillon',
    play: 'Lire l’audio',
    pause: 'Mettre l’audio en pause',
    scriptTitle: 'Lisez ceci à voix haute pour un meilleur résultat :',
    script:
      'Je parle clairement et à un rythme régulier afin que le système capte fidèlement ma voix. Cet échantillon montre comment fonctionne le clonage vocal.',
    microphone: 'Microphone',
    start: 'Démarrer l’enregistrement',
    stop: 'Arrêter l’enregistrement',
    startHint: 'cliquez sur le microphone pour commencer',
    consent:
      'Je confirme disposer de tous les droits, licences et consentements nécessaires pour importer ce contenu et j’accepte les <terms>Conditions générales de Quobrix</terms>.',
    name: 'Nom',
    namePlaceholder: 'p. ex. Ma voix clonée',
    language: 'Langue d’origine',
    gender: 'Genre',
    genders: {
      Male: 'Masculin',
      Female: 'Féminin',
    },
    creating: 'Création du clone vocal...',
    creatingTime: 'Cela prend en général environ 30 secondes',
    creatingHint: 'Votre voix clonée apparaîtra sous le filtre Voix clonée.',
    filter: 'Voix clonée',
    cancel: 'Annuler',
    continue: 'Continuer',
    clone: 'Cloner la voix',
    errors: {
      unreadable: 'Ce fichier n’a pas pu être lu.',
      microphone: 'Le microphone n’a pas pu être ouvert. Autorisez-le dans le navigateur et réessayez.',
    },
  },
}
