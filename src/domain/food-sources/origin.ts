/** The code of each country, and the names that appear in tags such as "en:france". */
const COUNTRIES = `
US united-states usa us, CA canada, MX mexico, BR brazil, AR argentina, CL chile, CO colombia,
PE peru, VE venezuela, EC ecuador, UY uruguay, PY paraguay, BO bolivia, CR costa-rica, PA
panama, GT guatemala, HN honduras, SV el-salvador, NI nicaragua, CU cuba, DO dominican-republic,
JM jamaica, PR puerto-rico, HT haiti, BS bahamas, BB barbados, BZ belize, DM dominica, GD
grenada, GY guyana, SR suriname, TT trinidad-and-tobago, AG antigua-and-barbuda, LC saint-lucia,
KN saint-kitts-and-nevis, VC saint-vincent-and-the-grenadines, BM bermuda, KY cayman-islands, GL
greenland, GP guadeloupe, MQ martinique, GF french-guiana, AW aruba, CW curacao, GB
united-kingdom uk england scotland wales northern-ireland, FR france, DE germany, ES spain, IT
italy, NL netherlands, BE belgium, CH switzerland, AT austria, PT portugal, IE ireland, IS
iceland, SE sweden, NO norway, DK denmark, FI finland, PL poland, RU russia, UA ukraine, GR
greece, RO romania, CZ czech-republic czechia, HU hungary, SK slovakia, SI slovenia, HR croatia,
BG bulgaria, RS serbia, BA bosnia-and-herzegovina, MD moldova, MK macedonia north-macedonia, AL
albania, EE estonia, LV latvia, LT lithuania, LU luxembourg, MT malta, CY cyprus, BY belarus, XK
kosovo, ME montenegro, AD andorra, MC monaco, LI liechtenstein, SM san-marino, VA vatican-city,
FO faroe-islands, GI gibraltar, JP japan, CN china, IN india, KR south-korea korea, KP
north-korea, TW taiwan, HK hong-kong, MO macao, MN mongolia, TH thailand, VN vietnam, PH
philippines, ID indonesia, MY malaysia, SG singapore, NP nepal, BD bangladesh, LK sri-lanka, PK
pakistan, AF afghanistan, MM myanmar, KH cambodia, LA laos, BN brunei, BT bhutan, MV maldives,
TL east-timor, KG kyrgyzstan, TJ tajikistan, TM turkmenistan, UZ uzbekistan, IL israel, PS
palestine, SA saudi-arabia, AE united-arab-emirates uae, IR iran, IQ iraq, SY syria, LB lebanon,
JO jordan, KW kuwait, QA qatar, OM oman, BH bahrain, YE yemen, TR turkey, GE georgia, AM
armenia, AZ azerbaijan, KZ kazakhstan, EG egypt, MA morocco, DZ algeria, TN tunisia, LY libya,
EH western-sahara, ZA south-africa, KE kenya, ET ethiopia, TZ tanzania, UG uganda, NG nigeria,
GH ghana, SN senegal, CI ivory-coast cote-d-ivoire, CM cameroon, ZW zimbabwe, ZM zambia, BW
botswana, NA namibia, MZ mozambique, MG madagascar, MU mauritius, RE reunion, SC seychelles, AO
angola, BJ benin, BF burkina-faso, BI burundi, CV cape-verde, CF central-african-republic, TD
chad, KM comoros, CG congo, CD democratic-republic-of-the-congo dr-congo, DJ djibouti, GQ
equatorial-guinea, ER eritrea, SZ eswatini swaziland, GA gabon, GM gambia, GN guinea, GW
guinea-bissau, LS lesotho, LR liberia, MW malawi, ML mali, MR mauritania, NE niger, RW rwanda,
ST sao-tome-and-principe, SL sierra-leone, SO somalia, SS south-sudan, SD sudan, TG togo, AU
australia, NZ new-zealand, FJ fiji, PG papua-new-guinea, PF french-polynesia, NC new-caledonia,
WS samoa, SB solomon-islands, TO tonga, VU vanuatu, KI kiribati, MH marshall-islands, FM
micronesia, NR nauru, PW palau, TV tuvalu`;
/**
 * Turns the table around, so that a name leads to its code: the entry for GB gives six pairs, from
 * "united-kingdom" to "northern-ireland", all with GB. Without the trim, the line break at the
 * start would make the first code an empty text and "US" a name. If a name stood in two entries,
 * the later one would win.
 */
const codes = new Map(
  COUNTRIES.trim()
    .split(/,\s+/)
    .flatMap((line) => {
      // The first word is the code and the others are names, so a name of several words needs
      // hyphens. Splitting at any white space matters because a line may end between a code and
      // its name, as with PA and "panama".
      const [code, ...slugs] = line.split(/\s+/) as [string, ...string[]];
      return slugs.map((slug) => [slug, code] as const);
    }),
);

/**
 * A missing tag counts as an empty text, which no entry has as a name. The prefix before the colon
 * is dropped without being looked at, so "en:france" and "france" both become "france".
 */
type Tag = string | null | undefined;
const slugOf = (tag: Tag) => (tag ?? '').replace(/^\w+:/, '').toLowerCase().trim();

/** The difference between the letter A and its flag character. */
const FLAG_A = 0x1f1e6 - 'A'.charCodeAt(0);

/** Returns the code of a country, or the empty text if the tag is no country or isn't in English. */
export const originCode = (tag: Tag) => codes.get(slugOf(tag)) ?? '';
/**
 * A flag is the two letters of the code, each moved to its flag character. For FR, F is 5 after A
 * and gives U+1F1EB, and R is 17 after A and gives U+1F1F7. This needs codes in capitals. An
 * unknown tag has an empty code, so nothing is mapped and the result is empty.
 */
export const originFlag = (tag: Tag) =>
  [...originCode(tag)]
    .map((letter) => String.fromCodePoint(FLAG_A + letter.charCodeAt(0)))
    .join('');

/**
 * The name comes from the tag itself and not from the table. So "en:scotland" stays "Scotland"
 * beside the British flag, and "fr:allemagne" gets a name although it has no flag. A missing tag
 * gives an empty text.
 */
export const originCountryName = (tag: Tag) =>
  slugOf(tag)
    .split('-')
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ');
