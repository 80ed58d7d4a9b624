/** The devices of one user: a single one, or two with the same account. */
import { Device, type DeviceOptions } from '../device/device';
import { OTHER } from '../device/bundle';
import type { Network } from '../device/page-network';
import type { Scenario, Visit } from '../user/scenario';
import type { AccountServer } from '../world/account-server';
import { SeededRandom } from './seeded-random';
import type { SimulatedClock } from './simulated-clock';

const ACCOUNT_PATHS = /\/v1\/(?:me|sync|auth)\b/;
const EXCHANGER_RATE_PATH = /\/v1\/fx\/rate\b/;
const SERVER_ERROR = { status: 500, text: '{"error":"Internal","code":"internal"}' };

/** How long to wait until a change has reached the server and the other device. */
const SYNC_MS = 30_000;
const HOUR_MS = 3_600_000;

export class UserDevices {
  readonly devices: readonly Device[];
  /** Devices with changes that haven't been uploaded yet. */
  private readonly unsent = new Set<Device>();
  /** Devices that lack changes made on another one. */
  private readonly behind = new Set<Device>();
  /** The device whose requests to the account fail during this visit. */
  private refusedByServer: Device | undefined;
  /**
   * Devices whose requests to the account failed since they were opened. The app pauses synchronisation for a while
   * after a failure.
   */
  private readonly recentlyRefused = new Set<Device>();

  private readonly meet: Scenario['meet'];
  private readonly roubles: Scenario['roubles'];

  constructor(
    private readonly clock: SimulatedClock,
    { devices, meet, seed, roubles }: Pick<Scenario, 'devices' | 'meet' | 'seed' | 'roubles'>,
    options: Omit<DeviceOptions, 'clock' | 'chance'>,
    /** Called when a device has received an exchanger's quote. */
    onExchangerRate: (device: Device) => void,
  ) {
    this.meet = meet;
    this.roubles = roubles;
    this.devices = Array.from({ length: devices }, (_, i) => {
      const network: Network = async (asked) => {
        if (!ACCOUNT_PATHS.test(asked.url)) {
          const answer = await options.network(asked);
          if (EXCHANGER_RATE_PATH.test(asked.url) && /"sell":\{/.test(answer.text)) onExchangerRate(device);
          return answer;
        }
        const answer = this.refusedByServer === device ? SERVER_ERROR : await options.network(asked).catch(() => null);
        if (!answer || answer.status >= 500) this.recentlyRefused.add(device);
        if (!answer) throw new TypeError('Failed to fetch');
        return answer;
      };
      const home = i > 0 ? OTHER : undefined;
      const device = new Device({ ...options, clock, chance: new SeededRandom(seed + i / 2).next, network, home });
      return device;
    });
  }

  /** Sets up the devices that exist before the first visit, and returns them. */
  async startDevices(accounts: AccountServer | null): Promise<readonly Device[]> {
    const begun = this.meet === 'bare' ? this.devices : this.devices.slice(0, 1);
    for (const device of begun) await this.start(device, this.meet === 'strangers' ? null : accounts);
    return begun;
  }

  /**
   * Returns the visit with the given index as it can take place. Before the second device is connected to the account,
   * a visit uses a single device, which is online.
   */
  adaptEarlyVisit(visit: Visit, place: number): Visit {
    const alone = { later: 1, bare: 0, strangers: 2 }[this.meet] > place;
    return alone ? { ...visit, device: place ? 1 : 0, both: false, offline: false, alone: false } : visit;
  }

  private isSeparateDevice(place: number): boolean {
    return this.meet === 'strangers' && place === 1 && this.devices.length > 1;
  }

  /**
   * Starts the second device with a diary of its own, if the scenario has separate diaries and this is the second
   * device's first visit. Returns whether the device was due to start.
   */
  async startSeparateDevice(place: number): Promise<boolean> {
    const isStranger = this.isSeparateDevice(place);
    if (isStranger && this.devices[1]) await this.start(this.devices[1], null);
    return isStranger;
  }

  /**
   * Connects both devices to one account after the visit for which the scenario plans this. If they had separate
   * diaries, returns the index of the device whose diary was kept (`left`) and the ids of the operations in the
   * recovery copies (`aside`). Otherwise returns null.
   */
  async connectAfterVisit(
    place: number,
    accounts: AccountServer | null,
  ): Promise<{ left: 0 | 1; aside: string[] } | null> {
    const [one, other] = this.devices;
    if (!accounts || !one || !other) return null;
    if (this.meet === 'later' && place === 0) await this.start(other, accounts);
    if (!this.isSeparateDevice(place)) return null;
    await one.openApp();
    await this.signIn(one, accounts);
    await other.openApp();
    // The app may ask which diary to keep, because only the user knows whether both are about the same money.
    const isAsked = (await this.signIn(other, accounts)) === 'ask';
    const left = isAsked && new SeededRandom(this.clock.now).is(0.5) ? 1 : 0;
    if (isAsked) await this.retryEachHour(() => other.app.resolveConflict(left ? 'device' : 'account'));
    await this.clock.advance(SYNC_MS);
    const aside = await this.clock.advanceUntilDone(other.app.listRecoveryCopyOperationIds());
    await this.closeAfterVisit(this.devices, false);
    return { left, aside };
  }

  /** Repeats an action each hour until the server accepts it. */
  private async retryEachHour(act: () => Promise<void>): Promise<void> {
    while (
      await this.clock.advanceUntilDone(act()).then(
        () => false,
        () => true,
      )
    )
      await this.clock.advance(HOUR_MS);
  }

  private async signIn(device: Device, accounts: AccountServer): Promise<string> {
    const { answer, key } = await accounts.signIn();
    const outcome = await this.clock.advanceUntilDone(device.app.signIn(answer, key)).catch(() => null);
    await this.clock.advance(SYNC_MS);
    if (outcome) return outcome;
    // The server didn't accept the diary. The app uploads it later without being asked.
    const cloud = (): { rev?: number; conflict?: unknown } => device.app.QZ.cloud?.status() ?? {};
    while (!cloud().rev && !cloud().conflict) await this.clock.advance(HOUR_MS);
    return cloud().conflict ? 'ask' : 'none';
  }

  /** Starts a new device, and signs it in if there is an account. */
  private async start(device: Device, accounts: AccountServer | null): Promise<void> {
    await device.openApp();
    device.app.clearWatchedInstruments();
    if (this.roubles !== 'exchangers') device.app.setRubleRateSource(this.roubles);
    await this.clock.advance(2000);
    if (accounts) await this.signIn(device, accounts);
    device.closeApp();
  }

  /**
   * Opens the app on the devices of a visit and returns these devices. The device on which the visit mainly takes place
   * comes first.
   */
  async openForVisit({ device: which, both, offline = false, alone, zone, lineAfter = 0 }: Visit): Promise<Device[]> {
    const own = this.devices[which] ?? this.devices[0];
    const taken = this.devices.filter((device) => device === own || both).toSorted((a) => (a === own ? -1 : 1));
    for (const device of taken) {
      if (zone) for (const one of this.devices) one.zone = zone;
      device.setOnline(!offline && lineAfter === 0);
      this.recentlyRefused.delete(device);
      this.refusedByServer = alone ? device : undefined;
      await device.openApp();
    }
    await this.clock.advance(lineAfter * 1000);
    for (const device of taken) device.setOnline(!offline);
    return taken;
  }

  /**
   * Signs in each device whose session has expired, if the device can reach the account. The server ends a session that
   * wasn't used for half a year.
   */
  async signInAgain(taken: readonly Device[], accounts: AccountServer): Promise<void> {
    for (const device of taken) {
      const { server } = device.app.QZ;
      const isOver = !server?.signedIn() && server?.account().former;
      if (isOver && device.online && device !== this.refusedByServer) await this.signIn(device, accounts);
    }
  }

  /**
   * Returns whether operations may be edited on this device. The same operation must not be edited on two devices
   * before they synchronise, since it would be unclear which edit is the last one.
   */
  canEdit(device: Device): boolean {
    const isApart = !device.online || this.refusedByServer === device || this.recentlyRefused.has(device);
    return [...this.unsent].every((other) => other === device) && !(isApart && this.behind.has(device));
  }

  markEdited(device: Device): void {
    this.unsent.add(device);
    for (const other of this.devices) if (other !== device) this.behind.add(other);
  }

  /**
   * Waits until the devices of a visit have synchronised. Returns those that must have all data now, or none if any
   * device still has changes that weren't uploaded.
   */
  async waitForSync(taken: readonly Device[]): Promise<Device[]> {
    if (this.devices.length === 1) return [...taken];
    await this.clock.advance(SYNC_MS);
    for (const device of taken) {
      // A recent request from this device to the server has failed. The device may have closed days with fewer prices
      // than the other one has.
      if (this.recentlyRefused.has(device)) this.unsent.add(device);
      else if (device.online) this.unsent.delete(device);
    }
    if (this.unsent.size > 0) return [];
    const together = taken.filter(({ online }) => online);
    for (const device of together) this.behind.delete(device);
    return together;
  }

  async closeAfterVisit(taken: readonly Device[], sleeps: boolean): Promise<void> {
    for (const device of taken) {
      if (sleeps) await device.suspend();
      else device.closeApp();
    }
  }
}
