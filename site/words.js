// What the page says, by its English words: {0} and {1} are what comes there. No sentence depends on how many friends it names.
const languages = ['de', 'es', 'fr', 'it'], table = {
  'en-US': ['de-DE', 'es-419', 'fr-FR', 'it-IT'],  // how numbers are written, and below what people pay with: as in the game's locale.json
  'USD': ['EUR', 'USD', 'EUR', 'EUR'],
  'Play as somebody else': ['Als jemand anderes spielen', 'Jugar como otra persona', 'Jouer sous un autre nom', 'Gioca come qualcun altro'],
  'Play as somebody else?': [
    'Als jemand anderes spielen?', '¿Jugar como otra persona?', 'Jouer sous un autre nom ?', 'Giocare come qualcun altro?'],
  'For people who know each other: nobody needs a password.': [
    'Für Leute, die sich kennen: Niemand braucht ein Passwort.', 'Para gente que se conoce: nadie necesita contraseña.',
    'Pour des gens qui se connaissent : pas besoin de mot de passe.', 'Per chi si conosce: non serve nessuna password.'],
  'Your name': ['Dein Name', 'Tu nombre', 'Ton nom', 'Il tuo nome'],
  'Play': ['Spielen', 'Jugar', 'Jouer', 'Gioca'],
  'Please choose a name of up to 24 letters.': [
    'Bitte wähle einen Namen mit höchstens 24 Buchstaben.', 'Elige un nombre de hasta 24 letras.', 'Choisis un nom de 24 lettres maximum.',
    'Scegli un nome di al massimo 24 lettere.'],
  'Or have you played here before?': [
    'Oder hast du hier schon gespielt?', '¿O ya jugaste aquí?', 'Ou as-tu déjà joué ici ?', 'O hai già giocato qui?'],
  '{0} plays here already. Is that you?': [
    '{0} spielt hier schon. Bist du das?', '{0} ya juega aquí. ¿Eres tú?', '{0} joue déjà ici. C\'est toi ?', '{0} gioca già qui. Sei tu?'],
  'Yes, play on': ['Ja, weiterspielen', 'Sí, seguir jugando', 'Oui, continuer', 'Sì, continua'],
  'No, take another name': ['Nein, anderer Name', 'No, usar otro nombre', 'Non, prendre un autre nom', 'No, scegli un altro nome'],
  'Yes': ['Ja', 'Sí', 'Oui', 'Sì'],
  'Not now': ['Nicht jetzt', 'Ahora no', 'Pas maintenant', 'Non ora'],
  'Close': ['Schließen', 'Cerrar', 'Fermer', 'Chiudi'],
  'This page no longer knows who plays. Load it again.': [
    'Diese Seite weiß nicht mehr, wer spielt. Lade sie neu.', 'Esta página ya no sabe quién juega. Vuelve a cargarla.',
    'Cette page ne sait plus qui joue. Recharge-la.', 'Questa pagina non sa più chi gioca. Ricaricala.'],
  'The site\'s disk is full. Nothing is lost: the page asks again.': [
    'Die Festplatte der Seite ist voll. Nichts geht verloren: Die Seite fragt noch mal.',
    'El disco del sitio está lleno. No se pierde nada: la página lo intenta de nuevo.',
    'Le disque du site est plein. Rien n\'est perdu : la page réessaie.',
    'Il disco del sito è pieno. Non si perde nulla: la pagina riprova.'],
  'The site doesn\'t answer. Nothing is lost: the page asks again.': [
    'Die Seite antwortet nicht. Nichts geht verloren: Sie fragt noch mal.',
    'El sitio no responde. No se pierde nada: la página lo intenta de nuevo.',
    'Le site ne répond pas. Rien n\'est perdu : la page réessaie.', 'Il sito non risponde. Non si perde nulla: la pagina riprova.'],

  // Friends
  '{0} energy': ['{0} Energie', '{0} de energía', '{0} points d\'énergie', '{0} punti energia'],
  'a present': ['ein Geschenk', 'un regalo', 'un cadeau', 'un regalo'],
  '{0} would like {1}.': ['{0}: {1}, bitte!', '{0}: ¡{1}, por favor!', '{0} : {1}, s\'il te plaît !', '{0}: {1}, per favore!'],
  'Give': ['Geben', 'Dar', 'Donner', 'Dai'],
  '{0} could use your help at a gate.': [
    '{0}: Hilfe am Tor, bitte!', '{0}: ¡ayuda en un portón, por favor!', '{0} : de l\'aide à un portail, s\'il te plaît !',
    '{0}: aiuto a un cancello, per favore!'],
  'Help': ['Helfen', 'Ayudar', 'Aider', 'Aiuta'],
  'That gate needs no more help from you.': [
    'Das Tor braucht deine Hilfe nicht mehr.', 'Ese portón ya no necesita tu ayuda.', 'Ce portail n\'a plus besoin de ton aide.',
    'Quel cancello non ha più bisogno del tuo aiuto.'],
  '{0} sent you {1}.': ['{0}: {1} für dich!', '{0}: ¡{1} para ti!', '{0} : {1} pour toi !', '{0}: {1} per te!'],
  '{0} helped you at the gate.': [
    'Danke an {0} für die Hilfe am Tor!', '¡Gracias a {0} por la ayuda en el portón!', 'Merci à {0} pour l\'aide au portail !',
    'Grazie a {0} per l\'aiuto al cancello!'],
  '{0} passed you in level {1}.': [
    'Level {1}: Jetzt vor dir: {0}.', 'Ahora delante de ti en el nivel {1}: {0}.', 'Niveau {1} : {0} devant toi !',
    'Sorpasso di {0} al livello {1}!'],
  '{0} others': ['{0} andere', '{0} más', '{0} autres', 'altri {0}'],
  'It is on its way to {0}.': ['Unterwegs zu: {0}.', 'En camino a: {0}.', 'Envoyé à {0}.', 'In viaggio verso: {0}.'],
  'Your news is on its way to {0}.': [
    'Deine Neuigkeit geht an: {0}.', 'Tu noticia va en camino a: {0}.', 'Ta nouvelle a été envoyée à {0}.', 'La tua notizia va a: {0}.'],
  'You have asked {0}.': ['Gefragt: {0}.', 'Pedido a: {0}.', 'Demandé à {0}.', 'Chiesto a: {0}.'],
  'That didn\'t go out: each friend who plays can give and get twice a day.': [
    'Das ging nicht raus: Wer mitspielt, kann zweimal am Tag geben und bekommen.',
    'No se envió: cada amigo que juega puede dar y recibir dos veces al día.',
    'Ce n\'est pas parti : chaque ami qui joue peut donner et recevoir deux fois par jour.',
    'Non è partito: ogni amico che gioca può dare e ricevere due volte al giorno.'],
  'Ask for {0}?': ['Um {0} bitten?', '¿Pedir {0}?', 'Demander {0} ?', 'Chiedere {0}?'],
  'Send {0}?': ['{0} senden?', '¿Enviar {0}?', 'Envoyer {0} ?', 'Inviare {0}?'],
  'Ask for help at the gate?': [
    'Um Hilfe am Tor bitten?', '¿Pedir ayuda en el portón?', 'Demander de l\'aide au portail ?', 'Chiedere aiuto al cancello?'],
  'Ask': ['Fragen', 'Pedir', 'Demander', 'Chiedi'],
  'Send': ['Senden', 'Enviar', 'Envoyer', 'Invia'],
  'Nobody else can help there now': [
    'Gerade kann sonst niemand dort helfen', 'Nadie más puede ayudar ahí ahora', 'Personne d\'autre ne peut aider pour l\'instant',
    'Nessun altro può aiutare lì ora'],
  'None of your friends can help there now.': [
    'Gerade kann dort niemand von deinen Freunden helfen.', 'Ninguno de tus amigos puede ayudar ahí ahora.',
    'Aucun de tes amis ne peut aider pour l\'instant.', 'Nessuno dei tuoi amici può aiutare lì ora.'],
  'You have chosen nobody': ['Du hast niemanden ausgewählt', 'No elegiste a nadie', 'Tu n\'as choisi personne', 'Non hai scelto nessuno'],
  'Nobody else is here yet': [
    'Noch ist sonst niemand hier', 'Aún no hay nadie más aquí', 'Il n\'y a encore personne d\'autre ici',
    'Non c\'è ancora nessun altro qui'],
  'Invite a friend': ['Freunde einladen', 'Invitar a alguien', 'Inviter quelqu\'un', 'Invita qualcuno'],
  'I have sent it': ['Ich habe sie verschickt', 'Ya la envié', 'Je l\'ai envoyée', 'L\'ho mandato'],
  'Others come by this address: {0}': [
    'Andere kommen über diese Adresse: {0}', 'Los demás entran por esta dirección: {0}', 'Adresse pour les autres : {0}',
    'Gli altri entrano da questo indirizzo: {0}'],
  'Only this computer reaches the site. "./play --site open" lets others in.': [
    'Nur dieser Computer erreicht die Seite. "./play --site open" lässt andere herein.',
    'Al sitio solo se llega desde esta computadora. "./play --site open" deja entrar a otros.',
    'Seul cet ordinateur a accès au site. "./play --site open" l\'ouvre aux autres.',
    'Solo questo computer raggiunge il sito. "./play --site open" fa entrare gli altri.'],

  // The shop
  'Gems': ['Edelsteine', 'Gemas', 'Gemmes', 'Gemme'],
  'Coins': ['Münzen', 'Monedas', 'Pièces', 'Monete'],
  'Hampers': ['Körbe', 'Canastas', 'Paniers', 'Cesti'],
  'Snack basket': ['Snackkorb', 'Canastita', 'Panier goûter', 'Cesto merenda'],
  'Picnic basket': ['Picknickkorb', 'Canasta de picnic', 'Panier pique-nique', 'Cesto picnic'],
  'Banquet': ['Bankett', 'Banquete', 'Banquet', 'Banchetto'],
  'Tasting menu': ['Probiermenü', 'Menú degustación', 'Menu dégustation', 'Menù degustazione'],
  '{0} gems': ['{0} Edelsteine', '{0} gemas', '{0} gemmes', '{0} gemme'],
  '{0} coins': ['{0} Münzen', '{0} monedas', '{0} pièces', '{0} monete'],
  '{0} magic wands': ['{0} Zauberstäbe', '{0} varitas', '{0} baguettes magiques', '{0} bacchette'],
  '{0} star tokens': ['{0} Sterntaler', '{0} luceros', '{0} jetons étoile', '{0} gettoni'],
  'On sale: {0} instead of {1}.': [
    'Im Angebot: {0} statt {1}.', 'En oferta: {0} en vez de {1}.', 'En promo : {0} au lieu de {1}.', 'In offerta: {0} invece di {1}.'],
  'This shop is an example: nobody takes your money.': [
    'Dieser Laden ist ein Beispiel: Niemand nimmt dein Geld.', 'Esta tienda es un ejemplo: nadie cobra tu dinero.',
    'Cette boutique est un exemple : personne ne prend ton argent.', 'Questo negozio è un esempio: nessuno prende i tuoi soldi.'],
  'Pay': ['Bezahlen', 'Pagar', 'Payer', 'Paga'],
  'That didn\'t work': ['Das hat nicht geklappt', 'No funcionó', 'Ça n\'a pas marché', 'Non ha funzionato'],
  'You have paid nothing.': ['Du hast nichts bezahlt.', 'No pagaste nada.', 'Tu n\'as rien payé.', 'Non hai pagato nulla.'],
};

// The same one as that of the game.
const language = [...new URLSearchParams(location.search).getAll('language').slice(0, 1), ...navigator.languages]
  .map(one => one.split(/[-_]/)[0].toLowerCase()).find(one => one === 'en' || languages.includes(one)) ?? 'en';
const inWords = (english, ...parts) =>
  (table[english]?.[languages.indexOf(language)] ?? english).replace(/\{(\d)\}/g, (place, i) => parts[i] ?? place);
const written = (number, how) => new Intl.NumberFormat(inWords('en-US'), how).format(number);

document.documentElement.lang = language;
for (const part of document.querySelectorAll('body *')) {
  if (table[part.textContent]) part.textContent = inWords(part.textContent);
  for (const name of ['title', 'placeholder', 'aria-label'])
    if (part.hasAttribute(name)) part.setAttribute(name, inWords(part.getAttribute(name)));
}
