import { inject, Injectable } from '@angular/core';
import { DatabaseService } from '../../core/database/database.service.ts';

/** For side work of the shell, whose failure must stop nothing: `work().catch(this.log)`. */
@Injectable({ providedIn: 'root' })
export class ShellLog {
  private readonly databaseService = inject(DatabaseService);

  readonly log = (error: unknown): void => this.databaseService.logIt('ERROR', error, 'APP');
}
