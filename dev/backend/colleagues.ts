/** The colleagues in the company network, and how each of them reacts to a file. */
import type { ActiveUser } from '../../contract/endpoints/files.ts';

type Manner =
  | 'accepts'
  /** Accepts, and sends a file back. */
  | 'returns'
  | 'declines'
  | 'ignores'
  | 'unreachable'
  /** The connection breaks half-way. */
  | 'breaks'
  /** Accepts, then cancels half-way. */
  | 'stops';

export interface Colleague {
  name: string;
  device: string;
  group: string;
  email: string;
  manner: Manner;
  online: boolean;
  /** Works for another company. */
  external: boolean;
}

const colleague = (name: string, group: string, manner: Manner, more: Partial<Colleague> = {}): Colleague => {
  const [first = '', last = ''] = name.toLowerCase().split(' ');
  const email = `${first}.${last}@acme.example`;
  return { name, group, manner, device: `LNX-${first}-${last}`, email, online: true, external: false, ...more };
};

export const colleagues = (): Colleague[] => [
  colleague('Ben Adeyemi', 'Engineering', 'accepts'),
  colleague('Carla Moreau', 'Engineering', 'declines'),
  colleague('Dmitri Volkov', 'Engineering', 'ignores'),
  colleague('Emma Lindqvist', 'Finance', 'breaks'),
  colleague('Farid Haddad', 'Finance', 'stops'),
  colleague('Grace Okafor', 'Sales', 'returns'),
  colleague('Hana Sato', 'Sales', 'unreachable'),
  colleague('Ivan Petrov', 'Sales', 'accepts', { online: false }),
  colleague('Julia Weber', '', 'accepts', { external: true, email: 'julia.weber@northwind.example' }),
];

const FIRST = ['Ada', 'Émile', 'Ömer', 'Zoë', 'Noah', 'Mina', 'Luca', 'Ines', 'Kofi', 'Yara', 'Theo', 'Sana', 'Paul'];
const LAST = [
  'Okoye',
  'Ferrari',
  'Nguyen',
  'Schmidt',
  'García',
  'Kowalski',
  'Haas',
  'Rossi',
  'Ahmed',
  'Lund',
  'Wright',
];

/** The staff of a large company; some people have the same name. */
export const manyColleagues = (count: number): Colleague[] =>
  Array.from({ length: count }, (_, number) => {
    const name = `${FIRST[number % FIRST.length]} ${LAST[number % LAST.length]}`;
    return colleague(name, `Site ${1 + (number % 40)}`, 'accepts', {
      device: `LNX-${String(number).padStart(6, '0')}`,
      online: number % 3 !== 0,
    });
  });

/** The address in the company network, by the colleague's place in the list. */
const addressOf = (place: number): string => `10.20.${1 + Math.floor(place / 250)}.${1 + (place % 250)}`;

/** The list as the gateway returns it, keyed by name. */
export function activeUsers(all: Colleague[], own: [name: string, user: ActiveUser]): Record<string, ActiveUser> {
  const users = new Map([own]);
  for (const [place, { name, device, group, online, external }] of all.entries()) {
    if (!online || external) continue;
    const unique = users.has(name) ? `${name} (PC${place})` : name;
    users.set(unique, { commonname: device, group, ip: addressOf(place) });
  }
  return Object.fromEntries(users);
}

/** The list as the transfer listener pushes it. */
export const roster = (all: Colleague[]) =>
  all.map(({ name, device, email, online, external }, place) => ({
    commonname: device,
    username: name,
    email,
    connected: online,
    external,
    local_ip: addressOf(place),
  }));
