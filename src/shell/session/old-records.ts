/*
 * Copies five records from the record store into the database service, all at the same time, and
 * removes each one only after its own save has succeeded.
 */
import type { DatabaseService } from '../../core/database/database.service.ts';
import type { StorageService } from '../../core/records/storage.service.ts';

const INVENTORY_KEYS = ['INV_Intermediate_Products', 'INV_Products', 'INV_Units'] as const;
const CONFIGURATION_KEYS = ['APP_menuconfig', 'APP_ratematrix'] as const;
type OldKey = (typeof INVENTORY_KEYS | typeof CONFIGURATION_KEYS)[number];

/** Moves what earlier versions kept in the record store into the databases. What fails stays for the next start. */
export async function moveOldRecords(
  storage: StorageService,
  databaseService: DatabaseService,
  log: (error: unknown) => void,
): Promise<void> {
  const move = async (key: OldKey, save: 'saveInventory' | 'saveConfiguration') => {
    const value = storage.get(key);
    // An empty string stands for a record that isn't there, as after an earlier move.
    if (value === '') return;
    // Noted while the menu is at hand: {} gives false, one key or more gives true.
    if (key === 'APP_menuconfig') storage.add('isMenuActive', Object.keys(value).length > 0);
    // A failed save is logged and its record kept, and the other moves go on.
    await databaseService[save](key, value).then(() => storage.remove(key), log);
  };
  await Promise.all([
    ...INVENTORY_KEYS.map((key) => move(key, 'saveInventory')),
    ...CONFIGURATION_KEYS.map((key) => move(key, 'saveConfiguration')),
  ]);
}
