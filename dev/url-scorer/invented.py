"""Invented addresses, of kinds that the lists hardly have."""

import base64
import re
import string
from urllib.parse import quote

from sites import HERE, first_label, host_of, site_of, use_of


def read_words(name):
    return (HERE / name).read_text("utf8").split()


WELL_KNOWN_SITES = [site for site in read_words("well_known_sites.txt") if use_of(site) != "test"]
# Patterns of pages. The first two lists are of real sites, the others fit any.
SERVICE_PAGES = read_words("pages/services.txt")
SITE_PAGES = read_words("pages/sites.txt")
COMPANY_PAGES = read_words("pages/any_company.txt")
ORDINARY_PAGES = read_words("pages/any_site.txt")

WORDS = (
    "account archive area assets blog board book brand business calendar campaign career case catalog center client "
    "cloud conference contact content course customer data default design development digital document download en "
    "energy engineering event files finance forms gallery general global group guide handbook health help home hr "
    "human images index info internal invoice it join journal landing legal library list main manual marketing media "
    "member menu mobile network news notes office online operations order overview page parts payroll people personal "
    "photos plan platform policy portal press price product profile program project public quality quarterly report "
    "resources review room sales schedule school science search security service shared shop site solutions spring "
    "staff start statement store strategy student summary support survey system task team technical template terms "
    "test tickets tools tour training travel update user vendor video view web welcome winter work workshop world"
).split()
LOCALES = "en de fr es pt it nl en-us en-gb en_US de-de de_DE fr-fr fr_FR es-es es_ES pt-pt pt_PT pt-br nl-nl us uk".split()
# A title keeps to one language.
LANGUAGES = [
    words.split()
    for words in (
        "and best city community family food for free from garden history how in music new old river school summer the to",
        "alte am aus bau das der die freunde für garten haus im kinder kirche mit musik neue schule stadt und verein von",
        "au cuisine dans de des du enfants et fête la le les maison musique nouveau pour sur ville voyage école",
        "casa ciudad como con de del el en escuela fiesta historia la los mejor mercado nueva para por receta vida",
        "aldeia as casa cidade com da de do em escola festa história mercado nova o para praia receita uma vida",
        "casa che con cucina del della di festa il in la nuovo per ricetta scuola storia vacanze viaggio vino",
        "de en het huis in kinderen met muziek nieuwe op recept school stad tuin van voor water wandelen zomer",
        "dla do dom dzieci jak miasto muzyka na nowy od ogród po przepis szkoła w wakacje z",
        "att av barn den det en för hus i musik ny och om på recept skola sommar stad till",
        "bahçe bir ev için ile okul tarifi ve yaz yeni şehir",
        "dlya dom eda gorod kak muzyka na novosti o shkola v zhizn",
        "asobi eki gakkou haru matsuri no ryokou sushi tabi to uchi",
    )
]
TRADES = (
    "apotheke atelier auto bakery band bikes boulangerie brewery buecherei cafe camping chor clinic club clube coiffure "
    "concert dental design fahrschule farm feuerwehr film fitness floristik foto friseur fussball galerie garage garden "
    "gemeinde gym heritage hostel hotel imkerei jardin jazz kino kita librairie library moebel museum music musikschule "
    "optik padaria panaderia parish pizzeria pottery praxis quilt radio reisen restaurant ristorante runners schule "
    "skiclub sport studio surf svetlo tennis theater tierarzt tours travel tsv turismo verein viajes vino wandern yoga"
).split()
ENDINGS = (
    "com com com com com de de fr es pt it nl pl se ch at be dk fi no cz hu ro gr ie ca us in jp co.uk co.uk com.br com.au "
    "co.nz com.mx com.ar co.za com.tr org org net eu info io io co co me app dev ai tv cc blog shop store club cafe online "
    "site xyz tech life live space studio design art news media agency digital world one works berlin wien cat eus"
).split()
BLOG_HOSTS = (
    "wordpress.com blogspot.com substack.com medium.com tumblr.com github.io gitlab.io ghost.io neocities.org jimdofree.com "
    "wixsite.com squarespace.com weebly.com over-blog.com hatenablog.com livejournal.com typepad.com readthedocs.io "
    "bandcamp.com netlify.app vercel.app pages.dev canalblog.com micro.blog bearblog.dev itch.io"
).split()
FRONTS = "blog shop forum m en de fr es old new my www2 wiki docs store tienda boutique news community app lists".split()
FIRST_NAMES = "anna ben carla david emma felipe grace henry ines jonas katrin luis maria nina oliver paula sofia tom".split()
LETTERS_AND_DIGITS = string.ascii_letters + string.digits


def invented_id(dice, shortest=6, longest=36):
    return "".join(dice.choices(LETTERS_AND_DIGITS, k=dice.randint(shortest, longest)))


def invented_hex(dice, length):
    return f"{dice.getrandbits(4 * length):0{length}x}"


def invented_slug(dice):
    return dice.choice("--_").join(dice.choices(WORDS, k=dice.randint(1, 5)))


def invented_token(dice):
    """Base64, as tokens and packed requests are."""
    token = base64.urlsafe_b64encode(dice.randbytes(dice.randint(24, 160))).decode()
    return dice.choice(["eyJ", "fVL", "", ""]) + token.rstrip("=")


def invented_title(dice):
    words = dice.choices(dice.choice([WORDS, *LANGUAGES]), k=dice.randint(2, 9))
    return quote(dice.choice("---_").join(words))


def small_site(sites, dice):
    """Clubs, shops and people call their sites after what they do and where they live, or by a few letters."""
    if dice.random() < 0.15:
        return "".join(dice.choices(string.ascii_lowercase, k=dice.randint(2, 5))) + "." + dice.choice(ENDINGS)
    place = first_label(dice.choice(sites))
    if dice.random() < 0.3:
        return f"{place}.{dice.choice(BLOG_HOSTS + ENDINGS)}"
    words = [dice.choice(TRADES), dice.choice([place, place, dice.choice(FIRST_NAMES), dice.choice(dice.choice(LANGUAGES))])]
    dice.shuffle(words)
    name = quote(dice.choice(["-", "-", ""]).join(words)).replace("%", "")
    return f"{name}.{dice.choice(BLOG_HOSTS if dice.random() < 0.2 else ENDINGS)}"


def fill(page, site, sites, dice):
    """Writes an address from a pattern. `sites` are those that it may mention."""

    def value(match):
        match match[1]:
            case "site":
                return site
            case "tenant":
                # Much of what a tenant is called is also the name of its own site.
                name = first_label(dice.choice(sites))
                return dice.choice([name, name, name, f"{name}-{dice.choice(WORDS)}", dice.choice(FIRST_NAMES) + name])
            case "back":
                host = dice.choice(["", "www.", "app.", "portal."]) + dice.choice([site, dice.choice(sites)])
                path = dice.choice(["/", "/callback", "/auth/callback", f"/{dice.choice(WORDS)}", "/login/oauth2/code/sso"])
                return quote(f"https://{host}{path}", safe=dice.choice(["", "", ":/"]))
            case "path":
                return quote(f"/{dice.choice(WORDS)}/{invented_slug(dice)}", safe=dice.choice(["", "/"]))
            case "id":
                return invented_id(dice)
            case "num":
                return str(dice.randint(1, 10 ** dice.randint(1, 12)))
            case "hex":
                return invented_hex(dice, dice.choice([8, 16, 20, 32, 32, 40, 64]))
            case "uuid":
                text = invented_hex(dice, 32)
                return "-".join([text[:8], text[8:12], text[12:16], text[16:20], text[20:]])
            case "jwt":
                return invented_token(dice)
            case "locale":
                return dice.choice(LOCALES)
            case "word":
                return dice.choice(WORDS)
            case "words":
                return "+".join(dice.choices(WORDS, k=dice.randint(1, 4)))
            case "slug":
                return invented_slug(dice)
            case "title":
                return invented_title(dice)
            case "foreign":
                return quote(dice.choice(dice.choice([WORDS, TRADES, *LANGUAGES])))
            case "date":
                return f"{dice.randint(2005, 2026)}/{dice.randint(1, 12):02}/{dice.randint(1, 28):02}"
            case "month":
                return f"{dice.randint(2010, 2026)}/{dice.randint(1, 12):02}"
            case "person":
                return dice.choice(FIRST_NAMES) + dice.choice(["", ".", "_"]) + first_label(dice.choice(sites))
            case "email":
                return f"{dice.choice(FIRST_NAMES)}{dice.choice(['%40', '@'])}{site}"
        raise ValueError(match[0])

    return "https://" + re.sub(r"\{(\w+)\}", value, page)


def host_of_page(page):
    return re.match(r"[^/?#:]*", page)[0]


def sites_of(pages):
    hosts = {host_of_page(page) for page in pages}
    return {site_of(host) for host in hosts if "{" not in site_of(host)}


def is_rented(page):
    """Whether its tenants' sites are as good as their own."""
    return "{tenant}" in site_of(host_of_page(page))


def path_of(page):
    return page[len(host_of_page(page)) :]


TOPICS = (
    "account app bank breach buy charger customers data email help history how-to id ios iphone login market news new "
    "password pay phone price privacy review scam security service settings shares support test tips update wallet warns"
).split()


def page_about(brand, dice):
    """An article, a discussion or a program: scam addresses are not the only ones that name a brand."""
    words = [brand, *dice.sample(TOPICS, dice.randint(0, 4))]
    dice.shuffle(words)
    day = f"{dice.randint(2015, 2027)}/{dice.randint(1, 12):02}/{dice.randint(1, 28):02}"
    title = dice.choice("-_").join(words)
    places = ["/wiki/", f"/news/{day}/", f"/{day}/technology/", f"/questions/{dice.randint(1, 10**8)}/", "/r/", "/tag/"]
    return dice.choice([dice.choice(places) + title, f"/{brand}/{dice.choice(TOPICS)}", f"/search?q={'+'.join(words)}"])


def local_address(dice):
    network = dice.choice(["192.168.{}.{}", "10.0.{}.{}", "172.16.{}.{}"])
    address = network.format(dice.randint(0, 3), dice.randint(1, 254))
    host = dice.choice([address, address, "localhost", "router.local", "printer.local", "nas.lan"])
    port, path = dice.choice(["", ":8080", ":3000"]), dice.choice(["/", "/admin", "/login", "/index.html"])
    return "http://" + host + port + path


class Inventor:
    """Invents addresses on some of the sites, so that those of the others stay unseen."""

    def __init__(self, ordinary_sites, companies, use):
        chosen = lambda sites: sorted(site for site in set(sites) if use_of(site) == use)
        self.well_known = chosen(WELL_KNOWN_SITES)
        self.companies = chosen([*companies, *sites_of(SERVICE_PAGES)])
        self.ordinary = chosen([*ordinary_sites, *sites_of(SITE_PAGES)])
        self.sites = self.well_known + self.companies + self.ordinary
        chosen_pages = lambda pages: [page for page in pages if is_rented(page) or use_of(host_of_page(page)) == use]
        self.service_pages = chosen_pages(SERVICE_PAGES)
        self.site_pages = chosen_pages(SITE_PAGES)

    def invent(self, kind, dice):
        """Also the sites that are rented must not be those of the test."""
        while True:
            link = getattr(self, kind)(dice)
            if use_of(host_of(link)) != "test":
                return link

    def fill(self, page, dice, site=None):
        return fill(page, site or dice.choice(self.sites), self.sites, dice)

    def service_page(self, dice):
        if dice.random() < 0.1:
            paths = ["", "/", "/{word}", "/{slug}.html", "/{word}/{slug}"]
            return self.fill("{tenant}." + dice.choice(RENTED) + dice.choice(paths), dice)
        return self.fill(dice.choice(self.service_pages), dice)

    def site_page(self, dice):
        return self.fill(dice.choice(self.site_pages), dice)

    def company_page(self, dice):
        sites = dice.choice([self.well_known, self.companies, self.companies, self.ordinary])
        page = dice.choice(COMPANY_PAGES)
        if dice.random() < 0.4:
            fronts = [host_of_page(page), f"{dice.choice(WORDS)}.{{site}}", "{word}-{word}.{word}.{site}"]
            page = dice.choice(fronts) + path_of(dice.choice(self.service_pages))
        return self.fill(page, dice, dice.choice(sites))

    def ordinary_page(self, dice):
        sites = dice.choice([self.sites, self.companies, self.ordinary, [small_site(self.sites, dice)]])
        front = dice.choice(["", "", "www.", "www.", "www.", f"{dice.choice(WORDS)}.", f"{dice.choice(FRONTS)}."])
        path = path_of(dice.choice(ORDINARY_PAGES if dice.random() < 0.6 else self.site_pages))
        return self.fill(front + "{site}" + path, dice, dice.choice(sites))

    def article(self, dice):
        brand = first_label(dice.choice(self.well_known))
        return f"https://{dice.choice(['', 'www.', 'www.', 'en.'])}{dice.choice(self.sites)}{page_about(brand, dice)}"

    def scam(self, dice):
        """A brand's name, or a jumble, where anyone can have a site."""
        brand = misspelt(first_label(dice.choice(self.well_known)), dice)
        words = [brand, *dice.choices(SCAM_WORDS, k=dice.randint(1, 2))]
        if dice.random() < 0.3:
            words.append(str(dice.randint(1, 9999)))
        dice.shuffle(words)
        name = dice.choice(["-", "-", "", "."]).join(words)
        if dice.random() < 0.25:
            name = "".join(dice.choices(string.ascii_lowercase + "0123456789", k=dice.randint(10, 40)))
        place = dice.random()
        if place < 0.45:
            host = f"{name.replace('.', '-')}.{dice.choice(RENTED)}"
        elif place < 0.8:
            host = f"{name}.{dice.choice(CHEAP_ENDINGS)}"
        else:
            known = dice.choice(["", "www.", "login.", "secure."]) + dice.choice(self.well_known)
            host = known + dice.choice("..-") + dice.choice(self.sites)
        path = dice.choice(["", "/", "/login", path_of(dice.choice(SCAM_PAGES)), path_of(dice.choice(self.service_pages))])
        return self.fill(host + path, dice)


SCAM_WORDS = (
    "account alert auth billing bonus center claim client confirm connect customer delivery help id info login mail "
    "mobile my office online pay payment portal recovery refund reward secure security service signin sso support "
    "track update user validation verification verify wallet web"
).split()
RENTED = (
    "weebly.com weeblysite.com wixsite.com wixstudio.com webflow.io square.site godaddysites.com blogspot.com web.app "
    "firebaseapp.com pages.dev workers.dev vercel.app netlify.app gitlab.io glitch.me herokuapp.com "
    "azurewebsites.net web.core.windows.net myshopify.com duckdns.org replit.app "
    "carrd.co jimdofree.com mystrikingly.com framer.app ngrok-free.app zeabur.app sharepoint.com "
    "s3.amazonaws.com s3.us-east-2.amazonaws.com r2.dev"
).split()
CHEAP_ENDINGS = "com com com com net org info online site top xyz shop live club icu cc cn ru cfd click work life".split()
SCAM_PAGES = [
    "x/index.php?id={hex}",
    "x/{hex}/",
    "x/signin.php?cmd=_update&id={hex}",
    "x/pay/{num}",
    "x/{word}/login.php",
    "x/track?id={num}",
    "x/index.html",
    "x/{id}",
    "x/#{email}",
]


def misspelt(word, dice):
    """One time in three, as lookalikes are."""
    if len(word) < 5 or dice.random() < 0.67:
        return word
    at = dice.randrange(1, len(word))
    swaps = {"o": "0", "l": "1", "i": "l", "e": "3", "a": "4", "m": "rn", "w": "vv", "s": "5"}
    changed = dice.choice([swaps.get(word[at], word[at] * 2), "", word[at] + "-"])
    return word[:at] + changed + word[at + 1 :]
